// Shows that a command goes on while its own process is held up by its work: a point every two seconds.
const parent = process.ppid
setInterval(() => {
  if (process.ppid !== parent) process.exit()
  process.stdout.write('.')
}, 2_000)
process.on('SIGTERM', () => process.stdout.write('\n', () => process.exit()))
