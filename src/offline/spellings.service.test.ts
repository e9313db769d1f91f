import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { newStore } from '#tests/harness/store.ts'
import { ProductIndex } from './product-index.ts'

const note =
  'يحفظ في مكان بارد وجاف بعيداً عن أشعة الشمس ومتناول الأطفال ويستهلك خلال ثلاثة أيام من تاريخ فتح العبوة الأصلية'

/** What is typed, and the products that it finds. */
const cases: [typed: string, found: string[]][] = [
  ['ارز', ['أرز بسمتي', 'أَرُزّ مفلفل']],
  ['أُرز', ['أرز بسمتي', 'أَرُزّ مفلفل']],
  ['قهوه', ['قهوة عربية', 'قهـــوة تركية']],
  ['قـهوة', ['قهوة عربية', 'قهـــوة تركية']],
  ['قهوة عربيه', ['قهوة عربية']],
  ['إحمد', ['شراب أحمد']],
  ['هديه', ['هدية آية']],
  ['ايه', ['هدية آية']],
  ['هدي', ['هدية آية', 'زيت الهدى']],
  ['موونه', ['مؤونة شاطئ']],
  ['شاطي', ['مؤونة شاطئ']],
  // Other letters are not the same, nor is another order.
  ['رزا', []],
  ['كهوة', []],
  // Signs mean themselves.
  ['.', ['A.B^c$d+e?f|g{2}']],
  ['a.b^C$', ['A.B^c$d+e?f|g{2}']],
  ['?f|g{2}', ['A.B^c$d+e?f|g{2}']],
  ['ع.ر', []],
  ['^أ', []],
  ['ز|ق', []],
  ['100%', ['خصم 100%_']],
  ['%_', ['خصم 100%_']],
  ['%ر', []],
  ['\\m', ['C:\\menu [x]']],
  ['c:\\', ['C:\\menu [x]']],
  ['[x]', ['C:\\menu [x]']],
  ['[خص]', []],
  ['عصير (كبير)', ['عصير (كبير), "بارد"']],
  ['كبير, "', ['عصير (كبير), "بارد"']],
  ['عصير*كبير', ['عصير (كبير), "بارد"']],
  // Marks alone are what somebody looks for.
  ['ــ', ['قهـــوة تركية']],
  ['ُ', ['أَرُزّ مفلفل']],
  ['١٠٠', ['خصم 100%_']],
  // A dash may be a tatweel.
  ['شاي ليبتون ـ 90 كيس', ['شاي ليبتون ـ 90 كيس']],
  ['ليبتون ٩٠', ['شاي ليبتون ـ 90 كيس']],
  // Numbers in both kinds of digits, and a code as it is.
  ['حليب 500', ['حليب 500 مل', 'حليب ٥٠٠ غرام']],
  ['حليب ٥٠٠', ['حليب 500 مل', 'حليب ٥٠٠ غرام']],
  ['٥٠٠', ['حليب 500 مل', 'حليب ٥٠٠ غرام', 'Panadol 500']],
  ['۵۰۰ غرام', ['حليب ٥٠٠ غرام']],
  ['500', ['حليب 500 مل', 'Panadol 500']],
  ['panadol ٥٠٠', ['Panadol 500']],
  ['حليب ٥٠٥', []],
  // What comes along unseen when a text is copied.
  ['\u202Aحليب\u00A0500\u202C مل', ['حليب 500 مل']],
  ['\u2067B-٠\u2069', ['أرز بسمتي']],
  // So long a text is compared letter for letter.
  [note, [note]],
  [note.replace('أشعة', 'اشعه'), []],
]
const names = [...new Set(cases.flatMap(([, found]) => found))]

let api: ApiClient
let index: ProductIndex

beforeAll(async () => {
  api = (await newStore()).owner
  const rows = await api.insert(
    'products',
    names.map((name, place) => ({ name, barcode: `B-${place}` })),
  )
  index = await ProductIndex.of(rows as { id: string }[])
})

it.each(cases)('%j finds the same on the device and on the server', async (typed, found) => {
  const wanted = found.toSorted()
  const onServer = await posProductsApi.search(api, typed)
  expect(onServer.map(({ name }) => name).toSorted()).toEqual(wanted)
  const onDevice = index.search(typed, 50)
  expect(onDevice.map(({ name }) => String(name)).toSorted()).toEqual(wanted)
})
