// Lists the Arabic texts of the interface that would stay Arabic for English readers.
//   check-translation.mjs [--english] [folder or file …]
// With --english it shows every text beside its English, to be read as a visitor would.
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { parseSync } from 'vite'
import { curatedDictionary } from '../src/core/language/curated-dictionary.ts'
import { prepareEnglish } from '../src/core/language/english-data.ts'
import { setEnglishData, translateUiText } from '../src/core/language/translate.ts'
import { translationRules } from '../src/core/language/translation-rules.ts'
import { normaliseSpaces, splitAffixes } from '../src/core/language/ui-text.ts'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const languageFolder = join(root, 'src/core/language')
const isProgram = /\.(tsx?|mjs|sql)$/
const isTest = /\.(test|spec)\.[a-z]+$/
const arabicLetter = /[\u0621-\u064A]/
/**
 * Recognises a string literal as a query by its first word. Of such a string, only the parts in
 * single quotes count as texts.
 */
const isSql = /^\s*(select|insert|update|delete|with|merge|create|alter)\s/i
/**
 * Syntax nodes whose strings are module paths or types, so visit does not go into them.
 */
const notShown = new Set([
  'ImportDeclaration',
  'ExportAllDeclaration',
  'TSLiteralType',
  'TSTypeAliasDeclaration',
  'TSInterfaceDeclaration',
])

const showsEnglish = process.argv.includes('--english')
const asked = process.argv.slice(2).filter((word) => word !== '--english')
const places = asked.length ? asked.map((path) => resolve(path)) : [join(root, 'src'), join(root, 'server')]

/**
 * The areas are read once, and their order matters to differentEnglish, which holds each entry
 * against the first one met for the same key.
 */
const areas = await readAreas()
const sources = { areas, curated: curatedDictionary, rules: translationRules }
const texts = places.flatMap(filesBelow).flatMap(textsOf)
const missing = []
const pieced = []
// The texts are checked place by place, each with just the English that would be loaded there. A
// sentence translated only in the file of one page group therefore counts as missing in another.
for (const [place, shown] of Map.groupBy(texts, placeOf)) {
  // Without the table of single words: what they give together is readable at best.
  const english = prepareEnglish({ ...sources, areas: areas.filter(({ name }) => isLoadedFor(place, name)) })
  // This sets state that translateUiText reads, so it must come before hasEnglish is called for
  // the texts of this place.
  setEnglishData(english)
  for (const text of shown) {
    if (!hasEnglish(text)) missing.push(text)
    else if (!isWrittenOut(text, english)) pieced.push(text)
  }
}
/**
 * These look at the dictionaries alone, whatever files were asked for.
 */
const faults = [...brokenEntries(), ...differentEnglish()]

// The loop leaves the data of its last place behind. The lists printed below mix texts of several
// places, so they need the English of all areas together.
setEnglishData(prepareEnglish(sources))
if (showsEnglish) printBeside(texts)
else report(missing)
if (pieced.length > 0) {
  console.log('Put together from the English of their parts. Write it for the whole sentence:')
  printBeside(pieced)
}
for (const fault of faults) console.log(fault)
/**
 * Counts different sentences, not places: one missing text used in three files counts once, just
 * as report prints it once.
 */
const count = new Set(missing.map(({ key }) => key)).size
console.log(
  count === 0
    ? `Translation: all ${texts.length} Arabic texts have their English.`
    : `Translation: ${count} texts have no English. How to add them: src/core/language/english/README.md`,
)
// A missing text, a pieced one or a faulty dictionary entry is each enough to make the command
// fail.
process.exitCode = count || pieced.length || faults.length ? 1 : 0

/**
 * Gives each area its file name, extension included, beside the exports of its module. isLoadedFor
 * compares with that full name, so the ".ts" must stay.
 */
async function readAreas() {
  const folder = join(languageFolder, 'english')
  const names = readdirSync(folder).filter((name) => name.endsWith('.ts') && !isTest.test(name))
  return Promise.all(
    names.map(async (name) => ({ name, ...(await import(pathToFileURL(join(folder, name)).href)) })),
  )
}

/** A group of pages and an extension load their own texts beside those that all share. */
function placeOf({ file }) {
  // src/pages/sales/list.tsx gives "pages-sales". A file outside these three folders, or lying
  // directly in one of them, gives the empty place, which stands for the shared texts.
  const [, home, name] = /^src\/(pages|capabilities|addons)\/([^/]+)\//.exec(file) ?? []
  return home ? `${home}-${name}` : ''
}

/**
 * A dictionary without one of the three prefixes is loaded everywhere. For the place
 * "pages-sales", both pages-sales.ts and pages-sales-returns.ts count, but pages-stock.ts does
 * not; the empty place gets none of the prefixed ones.
 */
function isLoadedFor(place, name) {
  if (!/^(pages|capabilities|addons)-/.test(name)) return true
  return place !== '' && (name === `${place}.ts` || name.startsWith(`${place}-`))
}

/**
 * A path that is itself a file needs only a fitting extension. The exclusions apply to what is
 * found inside a folder, so a test file named on the command line is still read. The language
 * folder is passed over because its Arabic strings are dictionary keys.
 */
function filesBelow(path) {
  if (!statSync(path).isDirectory()) return isProgram.test(path) ? [path] : []
  return readdirSync(path)
    .map((name) => join(path, name))
    .filter((below) => below !== languageFolder && !isTest.test(below) && !below.includes('node_modules'))
    .flatMap(filesBelow)
}

/** Every Arabic text that a file can show: { file, line, key, pieces }. */
function textsOf(path) {
  const source = readFileSync(path, 'utf8')
  if (!arabicLetter.test(source)) return []
  if (path.endsWith('.sql')) return sqlTexts(path, source)
  const { program, comments, errors } = parseSync(path, source)
  // Stops the whole check, since a file that was parsed only in part could hide missing texts.
  if (errors.length) throw new Error(`${path}: ${errors[0].message}`)
  const marks = comments.filter(({ value }) => /^[\s*]*untranslated( file)?:/.test(value))
  if (marks.some(({ value }) => /^[\s*]*untranslated file:/.test(value))) return []
  const found = []
  // The ranges are worked out before the visit, because add compares each node with them.
  const exempt = marks.map((mark) => exemptRange(program, mark, source))
  // Collects one candidate. visit hands over strings without looking at their language; here a
  // query is split into its quoted parts, spaces are normalised to match the dictionary keys, and
  // texts without Arabic letters or wholly inside an exempt range are dropped.
  const add = (node, key, more = {}) => {
    if (isSql.test(key)) {
      for (const [, quoted] of key.matchAll(/'([^']*)'/g)) add(node, quoted)
      return
    }
    const text = normaliseSpaces(key)
    if (!arabicLetter.test(text) || exempt.some(([from, to]) => node.start >= from && node.end <= to)) return
    const line = source.slice(0, node.start).split('\n').length
    found.push({ file: relative(root, path), line, key: text, ...more })
  }
  visit(program, add)
  return found
}

/** What the database hands out: account names, defaults and refusals. */
function sqlTexts(path, source) {
  // Goes line by line: a marker exempts its own line, and what follows "--" is cut off first, so
  // quotes in a comment do not count. Texts with a percent sign are left out.
  return source.split('\n').flatMap((line, index) =>
    line.includes('untranslated:')
      ? []
      : [...line.replace(/--.*/, '').matchAll(/'([^']*)'/g)]
          .map(([, quoted]) => normaliseSpaces(quoted))
          .filter((text) => arabicLetter.test(text) && !text.includes('%'))
          .map((key) => ({ file: relative(root, path), line: index + 1, key })),
  )
}

/** What a marker covers: the rest of its own line when code stands before it, else the node that follows. */
function exemptRange(program, mark, source) {
  const lineStart = source.lastIndexOf('\n', mark.start) + 1
  // An opening brace does not count as code, so a marker in a JSX comment, which begins with one,
  // still covers what follows it.
  if (/[^\s{]/.test(source.slice(lineStart, mark.start))) return [lineStart, mark.start]
  // Steps over white space, the closing brace of a JSX comment and further comments, so that next
  // is where the code begins.
  const gap = /^(?:\s|\}|\/\/[^\n]*\n|\/\*[\s\S]*?\*\/)*/.exec(source.slice(mark.end))[0].length
  const next = mark.end + gap
  // The range reaches at least to the end of that line, and widen stretches it to the end of the
  // longest node that begins exactly at next. A marker before a function of ten lines thus covers
  // all ten.
  let end = source.indexOf('\n', next)
  const widen = (node) => {
    if (node.type !== 'Program' && node.start === next) end = Math.max(end, node.end)
    // Goes down only into nodes that span the position, as no other branch can hold one that
    // starts there.
    for (const child of childrenOf(node)) if (child.end > next && child.start <= next) widen(child)
  }
  widen(program)
  return [next, end < 0 ? source.length : end]
}

/**
 * Walks the syntax tree and passes on what may reach the screen. Cases that return have dealt with
 * their children themselves; the others fall through to the loop at the end, which visits every
 * child.
 */
function visit(node, add) {
  if (notShown.has(node.type)) return
  switch (node.type) {
    case 'Literal':
      if (typeof node.value === 'string') add(node, node.value)
      return
    case 'TemplateLiteral':
      add(node, textOf(node))
      for (const value of node.expressions) visit(value, add)
      return
    case 'BinaryExpression':
      // A sum with at least one text in it is one sentence and must be taken whole, or its
      // fragments would be looked up separately.
      if (node.operator === '+' && joinedPieces(node).some(isText)) return visitJoined(node, add)
      // A comparison shows nothing.
      for (const side of [node.left, node.right]) if (!isText(side) || node.operator === '+') visit(side, add)
      return
    // The value after "case" is only compared, so just the statements are visited.
    case 'SwitchCase':
      for (const statement of node.consequent) visit(statement, add)
      return
    // A plain property name is not shown, but a computed one is an expression that may contain
    // texts.
    case 'Property':
      if (node.computed) visit(node.key, add)
      visit(node.value, add)
      return
    case 'CallExpression':
      if (node.callee.type === 'MemberExpression' && node.callee.object.name === 'console') return
      // The number is put before the noun by the called function, so the keys have to be rebuilt
      // from its arguments.
      if (node.callee.name === 'arabicCountPhrase') return visitCount(node, add)
      if (node.callee.name === 'withEnglish') return
      break
    case 'JSXElement':
    case 'JSXFragment':
      if (node.openingElement) visit(node.openingElement, add)
      return visitChildren(node, add)
  }
  for (const child of childrenOf(node)) visit(child, add)
}

/** The key of a literal or template; nothing for any other expression. */
function textOf(node) {
  // Each value becomes "{}", the same mark that dictionary keys use: `طلب ${n} جديد` gives "طلب {}
  // جديد". The raw form serves where a tagged template has an escape without a cooked value.
  if (node.type === 'TemplateLiteral')
    return node.quasis.map(({ value }) => value.cooked ?? value.raw).join('{}')
  return node.type === 'Literal' && typeof node.value === 'string' ? node.value : undefined
}

function isText(node) {
  // An empty string is a text too, hence the comparison with undefined rather than a test for
  // truth.
  return textOf(node) !== undefined
}

/**
 * Flattens a chain of plus signs from left to right: 'a' + n + 'b' is parsed as ('a' + n) + 'b'
 * and gives three pieces. Any other operator ends the chain and stays one piece.
 */
function joinedPieces(node) {
  if (node.type !== 'BinaryExpression' || node.operator !== '+') return [node]
  return [...joinedPieces(node.left), ...joinedPieces(node.right)]
}

function visitJoined(node, add) {
  const pieces = joinedPieces(node)
  // 'المجموع ' + total + ' ريال' is recorded as "المجموع {} ريال".
  add(node, pieces.map((piece) => textOf(piece) ?? '{}').join(''))
  // The values were reduced to "{}" above, so they are visited separately: one may hold texts of
  // its own, such as a condition with two labels.
  for (const piece of pieces) {
    if (piece.type === 'TemplateLiteral') for (const value of piece.expressions) visit(value, add)
    else if (!isText(piece)) visit(piece, add)
  }
}

function visitCount(node, add) {
  const [count, singular, dual, plural] = node.arguments
  visit(count, add)
  // The dual word contains its number, the other two forms follow a figure: طلب, طلبان and طلبات
  // give "{} طلب", "طلبان" and "{} طلبات".
  const forms = [
    [singular, '{} '],
    [dual, ''],
    [plural, '{} '],
  ]
  for (const [form, number] of forms) {
    if (form && isText(form)) add(form, number + form.value)
    else if (form) visit(form, add)
  }
}

/** Children that are all texts and values are shown as one text; beside an element each stands alone. */
function visitChildren(node, add) {
  // Gives each child its text, with "{}" for a value. White space between lines and empty braces
  // vanish, while an element gets no text, which is what later keeps the children apart.
  const children = node.children.flatMap((child) => {
    if (child.type === 'JSXText') {
      const text = shownJsxText(child.value)
      return text ? [{ node: child, text }] : []
    }
    if (child.type !== 'JSXExpressionContainer') return [{ node: child }]
    if (child.expression.type === 'JSXEmptyExpression') return []
    return [{ node: child, text: textOf(child.expression) ?? '{}' }]
  })
  const texts = children.filter(({ node, text }) => node.type === 'JSXText' || (text && text !== '{}'))
  // Joining needs at least two children, one real text among them and no element. "الإجمالي:
  // {total}" qualifies; the same label beside a <b> does not.
  const one = children.length > 1 && texts.length > 0 && children.every(({ text }) => text !== undefined)
  if (one) {
    // The pieces are kept because a sentence without English as a whole still passes hasEnglish
    // when each of its texts has some.
    const pieces = texts.map(({ text }) => normaliseSpaces(text))
    add(texts[0].node, children.map(({ text }) => text).join(''), { pieces })
  }
  // Texts already joined must not be added a second time, but values are still visited for texts
  // inside them.
  for (const { node: child, text } of children) {
    if (child.type === 'JSXText') {
      if (!one) add(child, text)
    } else if (!one || !isText(child.expression)) visit(child, add)
  }
}

/** As JSX does it: lines lose their ends and are joined by one space. */
function shownJsxText(raw) {
  const lines = raw.split('\n')
  return lines
    .map((line, index) => {
      const start = index === 0 ? line : line.trimStart()
      return index === lines.length - 1 ? start : start.trimEnd()
    })
    .filter(Boolean)
    .join(' ')
}

/**
 * Finds children by shape, any object with a string as its type, alone or in a list. Node kinds
 * that visit does not mention are thus walked too.
 */
function childrenOf(node) {
  return Object.values(node)
    .flat()
    .filter((value) => value && typeof value === 'object' && typeof value.type === 'string')
}

function hasEnglish({ key, pieces }) {
  // "{}" may stand for a number or for a name, and some rules fit only one of them. It is enough
  // that either filling comes out without an Arabic letter.
  const isEnglish = (text) =>
    ['5', 'Xx'].some((value) => !arabicLetter.test(translateUiText(filled(text, value))))
  return isEnglish(key) || (pieces?.every(isEnglish) ?? false)
}

/** Whether somebody wrote the English of the whole sentence; otherwise it was put together from those of its parts. */
function isWrittenOut({ key, pieces = [] }, english) {
  // A label before its value is whole by itself.
  if (pieces.length === 1) return true
  // Looks for the phrase itself in the prepared English, with and without its affixes. For nouns
  // the figure is taken off first, so "{} طلب" becomes "5 طلب" and is sought as "طلب".
  return ['5', 'Xx'].some((value) => {
    const text = normaliseSpaces(filled(key, value))
    return [text, splitAffixes(text).core].some(
      (phrase) =>
        english.curated.has(phrase) ||
        english.exact.has(phrase) ||
        english.nouns.has(phrase.replace(/^5 /, '')) ||
        english.templates.some(({ pattern }) => {
          const values = pattern.exec(phrase)
          // A template whose captured part is still Arabic merely frames another phrase, so it
          // does not count as the whole sentence.
          return values?.slice(1).every((part) => !arabicLetter.test(part))
        }),
    )
  })
}

function filled(key, value) {
  return key.replaceAll('{}', value)
}

/**
 * Prints a text at the first place where it was found and skips its repetitions.
 */
function report(found) {
  const seen = new Set()
  for (const { file, line, key } of found) {
    if (!seen.has(key)) console.log(`${file}:${line}  ${key}`)
    seen.add(key)
  }
}

function printBeside(found) {
  for (const key of new Set(found.map((text) => text.key))) {
    console.log(`${key}\n    ${translateUiText(filled(key, '5'))}`)
  }
}

function brokenEntries() {
  return areas.flatMap(({ name, texts: entries = {} }) =>
    Object.entries(entries).flatMap(([key, english]) => {
      // Splitting at "{}" gives one part more than there are values: a key with two values has
      // three parts.
      const values = key.split('{}').length - 1
      let next = 0
      // Lists which value each place in the English takes. Numbered ones keep their number, the
      // others count up from one: "{2} of {}" gives 2 and 1.
      const used = [...english.matchAll(/\{[#!]?(\d*)[:}]/g)].map(([, number]) => Number(number) || ++next)
      // One that leaves a value out must number the others, or it takes the wrong ones.
      const isGuessed = next > 0 && new Set(used).size < values
      // Texts are normalised before they are looked up, so a key with irregular spaces would never
      // match. A number above the count of values, such as {3} where there are two, has nothing to
      // show.
      const broken =
        key !== normaliseSpaces(key) ||
        !/[\u0600-\u06FF]/.test(key) ||
        Math.max(0, ...used) > values ||
        isGuessed
      return broken ? [`english/${name}: this entry can never be shown right: ${key}`] : []
    }),
  )
}

function differentEnglish() {
  const curated = Object.entries(curatedDictionary)
  // The curated dictionary goes in first, so the areas are measured against it, and after that
  // against whichever area had the key first.
  const first = new Map(curated.map(([key, english]) => [key, { name: 'the curated dictionary', english }]))
  return areas.flatMap(({ name, texts: entries = {} }) =>
    Object.entries(entries).flatMap(([key, english]) => {
      const other = first.get(key)
      if (!other) first.set(key, { name, english })
      // The same key twice with the same English is allowed; only a different wording is reported.
      return other && other.english !== english
        ? [`english/${name} and ${other.name} differ: ${key}: ${english} / ${other.english}`]
        : []
    }),
  )
}
