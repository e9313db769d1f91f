const largest = 100 * 1024
const longestSide = 256

/** A picture as the catalogue keeps it: small ones as they are, larger ones drawn anew for a tile of the till. */
export async function readProductImage(file: File): Promise<string> {
  const image = await decode(file)
  if (file.size <= largest) return readWhole(file)
  const picture = drawSmall(image)
  const bytes = Math.ceil((picture.length - picture.indexOf(',') - 1) * 0.75)
  if (bytes <= largest) return picture
  const kb = Math.round(bytes / 1024)
  throw new Error(`حجم الصورة ${kb} ك.ب — الحد الأقصى 100 ك.ب (صورة مصغّرة تكفي)`)
}

const unreadable = () => new Error('تعذّر قراءة الصورة')

const readWhole = (file: File) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(unreadable())
    reader.readAsDataURL(file)
  })

async function decode(file: File): Promise<HTMLImageElement> {
  const address = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    return image
  } catch {
    throw unreadable()
  } finally {
    URL.revokeObjectURL(address)
  }
}

function drawSmall(image: HTMLImageElement): string {
  const scale = Math.min(1, longestSide / Math.max(image.naturalWidth, image.naturalHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
  const context = canvas.getContext('2d')
  if (!context) throw unreadable()
  // A JPEG has no transparency: what was cut out would turn black.
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.8)
}
