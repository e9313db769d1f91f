import {
  BarcodeFormat,
  BinaryBitmap,
  DecodeHintType,
  HybridBinarizer,
  MultiFormatReader,
  RGBLuminanceSource,
} from '@zxing/library'

/** What another program's reader finds in the dots of a picture, line by line: 0 is black, 255 white. */
export function readBarcode(dots: Uint8ClampedArray, columns: number): string {
  const picture = new RGBLuminanceSource(dots, columns, dots.length / columns)
  const hints = new Map<DecodeHintType, unknown>([
    [DecodeHintType.POSSIBLE_FORMATS, [BarcodeFormat.CODE_128]],
    [DecodeHintType.TRY_HARDER, true],
  ])
  return new MultiFormatReader().decode(new BinaryBitmap(new HybridBinarizer(picture)), hints).getText()
}
