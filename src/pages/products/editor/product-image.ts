const largest = 100 * 1024
const longestSide = 256
/** A few kilobytes can hold a side of thirty thousand dots, which every till would have to unpack. */
const mostDots = 4096
/** What the server takes for products; no SVG, since a small one can keep a browser busy for hours. */
const keptKinds = /^image\/(?:png|jpeg|webp|gif|avif)$/

/** A picture as the catalogue keeps it: small ones as they are, all others drawn anew for a tile of the till. */
export async function readProductImage(file: File): Promise<string> {
  const image = await decode(file)
  const dots = Math.max(image.naturalWidth, image.naturalHeight)
  if (file.size <= largest && dots <= mostDots && keptKinds.test(file.type)) return readWhole(file)
  // Some browsers know no size of a drawing that names none, and would draw nothing.
  if (dots === 0) throw unreadable()
  // A drawing stays sharp at any size.
  const picture = drawSmall(
    image,
    longestSide / (file.type.includes('svg') ? dots : Math.max(dots, longestSide)),
  )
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

function drawSmall(image: HTMLImageElement, scale: number): string {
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
