/*
 * Checks the translation from Arabic to English on a small set of sources made for the purpose.
 * `prepareEnglish` turns them into lookup data and `setEnglishData` hands that to the translator,
 * which keeps it in module state together with a cache. The cases then go through three entrances:
 * one text, the props of an element, and a sentence from storage. Many rows settle which of two
 * possible answers wins, so a change in the order of lookups shows up here.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { type EnglishSources, prepareEnglish } from './english-data.ts'
import { setEnglishData, storedTextInEnglish, translateProps, translateUiText } from './translate.ts'
import { translationRules } from './translation-rules.ts'

/**
 * “فاتورة” stands here twice with different English, so that a result shows which source was asked
 * first. In the English, `{2}` picks a value by its position, `{1:invoice|invoices}` chooses by
 * whether that value is one, `{#}` reads the value as a counted phrase, and `{!}` leaves it as
 * typed. The entry with ten values is there to tell `{10}` from `{1}` followed by a nought.
 */
const sources: EnglishSources = {
  curated: {
    'الرقم الضريبي:': 'VAT No.:',
    'الرقم الضريبي': 'VAT Registration No.',
    فاتورة: 'Invoice',
  },
  rules: translationRules,
  words: {
    حفظ: 'Save',
    تقرير: 'Report',
    المورد: 'Supplier',
    مورد: 'Supplier',
    صندوق: 'Cash',
    شهري: 'Monthly',
  },
  areas: [
    {
      texts: {
        فاتورة: 'Bill',
        'تم الحفظ.': 'Saved.',
        خصم: 'Discount',
        'خصم {}': 'Discount {}',
        'خصم {}%': 'Discount {}%',
        'الكمية ({}) تتجاوز رصيد «{}» ({})': 'The balance of “{2}” is {3}, not {1}',
        'حذف المنتج «{}»؟': 'Delete “{}”?',
        'منذ {}': '{#} ago',
        'حُذفت {} فاتورة': '{} {1:invoice|invoices} deleted',
        '{} دقيقة': '{} {1:minute|minutes}',
        'الحد {}': 'Limit {}',
        'دفعة إلى {}': 'Payment to {}',
        'اكتب اسم الـ{}': 'Type the name',
        'اكتب اسم الـ{} وسعره.': 'Type its name and price.',
        'سند {} — {}': 'Voucher {} — {!}',
        'أ{}ب{}ج{}د{}ه{}و{}ز{}ح{}ط{}ي{}ك': 'Ten: {10}',
      },
      counts: [
        ['دقيقة', 'دقيقتين', 'دقائق', 'minute', 'minutes'],
        ['ج.س', 'SDG'],
      ],
    },
  ],
}

// Handing over a different data object also empties the translator’s cache, so no case lives on
// the answer of an earlier one.
beforeEach(() => setEnglishData(prepareEnglish(sources)))

// A whole text is tried as an exact entry or template first, and the general rules come second. A
// template that leaves Arabic behind gives way only if the rules leave none: “خصم جديد” would be
// “Discount جديد” by template, so the rule’s “New Discount” wins, while “خصم سعيد” keeps its
// template.
describe('one text', () => {
  // Word by word, at least 0.78 of the Arabic words must be known: three of four are 0.75 and
  // leave the phrase alone, four of five are 0.8 and translate it with the unknown word left in.
  // In “منذ دقيقتين” the dual carries its own number, which gives “2 minutes ago”.
  it.each([
    ['the curated dictionary comes before the areas', 'فاتورة', 'Invoice'],
    ['spaces around a text are kept', '  فاتورة ', '  Invoice '],
    ['a text with its own ending is found before the ending is split off', 'الرقم الضريبي:', 'VAT No.:'],
    ['the same text without it can have other English', 'الرقم الضريبي', 'VAT Registration No.'],
    ['an ending that only the screen adds is carried over', 'فاتورة؟', 'Invoice?'],
    ['an arrow turns with the direction', 'فاتورة ←', 'Invoice →'],
    ['an entry with an ending serves the text without it', 'تم الحفظ', 'Saved'],
    ['a lone comma is a comma', '،', ','],
    ['commas between numbers are English ones', 'INV-1، INV-2', 'INV-1, INV-2'],
    [
      'a phrase behind a code and a dash keeps its own English',
      'S — الرقم الضريبي',
      'S — VAT Registration No.',
    ],
    ['a lone question mark has no words', '؟', '؟'],
    ['text that is not Arabic stays', 'SKU-1', 'SKU-1'],
    ['unknown text stays as it was, doubled spaces included', 'كلام  مجهول', 'كلام  مجهول'],
    ['the more specific template wins', 'خصم 5%', 'Discount 5%'],
    ['a value that is a known text is translated', 'خصم فاتورة', 'Discount Invoice'],
    ['any other value stays', 'خصم سعيد', 'Discount سعيد'],
    ['one that people typed stays whatever it says', 'سند 5 — فاتورة', 'Voucher 5 — فاتورة'],
    ['values can change places', 'الكمية (9) تتجاوز رصيد «شاي» (4)', 'The balance of “شاي” is 4, not 9'],
    ['the tenth value is not the first one and a nought', 'أ1ب2ج3د4ه5و6ز7ح8ط9يXك', 'Ten: X'],
    ['a message of its own comes before the general rule', 'حذف المنتج «شاي»؟', 'Delete “شاي”?'],
    ['unless the rule has English for all of it', 'خصم جديد', 'New Discount'],
    ['a rule translates the part that it captures', 'حذف فاتورة', 'Delete Invoice'],
    ['a rule whose part has no English decides all the same', 'حذف تقرير خفي', 'حذف تقرير خفي'],
    ['digits come before the rule for “new”', '3 تذكرة دعم بردّ جديد', '3 support ticket(s) with new reply'],
    ['an ending is not doubled', 'جارٍ حفظ…', 'Save…'],
    ['the progress rule needs its diacritic', 'جاري حفظ', 'جاري حفظ'],
    [
      'and, by, for and the article',
      'تقرير ومورد بصندوق لمورد الشهري',
      'Report & Supplier by Cash for Supplier Monthly',
    ],
    ['three of four words are not enough', 'حفظ تقرير مورد خفي', 'حفظ تقرير مورد خفي'],
    ['four of five words are', 'حفظ تقرير مورد صندوق خفي', 'Save Report Supplier Cash خفي'],
    ['a count of one', 'حُذفت 1 فاتورة', '1 invoice deleted'],
    ['a count of many', 'حُذفت 12 فاتورة', '12 invoices deleted'],
    ['a counted phrase: one', 'منذ دقيقة', '1 minute ago'],
    ['a counted phrase: two', 'منذ دقيقتين', '2 minutes ago'],
    ['a counted phrase: few', 'منذ 5 دقائق', '5 minutes ago'],
    ['an amount with its currency', 'الحد 1,250.00 ج.س', 'Limit 1,250.00 SDG'],
    [
      'each line is a text of its own',
      'فواتير: 1\nورديات: 2\nكلام مجهول',
      'Invoices: 1\nShifts: 2\nكلام مجهول',
    ],
    ['an amount after its currency', 'الحد ج.س 1,250.00', 'Limit SDG 1,250.00'],
  ])('%s', (_rule, arabic, english) => {
    expect(translateUiText(arabic)).toBe(english)
  })

  it('leaves very long texts alone', () => {
    // Seven characters 400 times make 2800, above the limit of 2400, so the text comes back
    // although its word is known.
    const words = 'فاتورة '.repeat(400)
    expect(translateUiText(words)).toBe(words)
  })
})

describe('the properties of an element', () => {
  // Children made only of strings and numbers are first tried as one joined text. “خصم 5% —
  // فاتورة” would fit “خصم {}” but leave “فاتورة” in Arabic, which the pieces alone would not, so
  // the joined reading is dropped. “اكتب اسم الـ{}” would lose a value that reaches over two
  // pieces, and is dropped as well. In the nested list the string at depth four is still
  // translated, but an array at that depth is returned as it is.
  it.each([
    [
      'a joined text is translated as one',
      'p',
      { children: ['حُذفت ', 3, ' فاتورة'] },
      { children: '3 invoices deleted' },
    ],
    [
      'without one, each part stands alone',
      'p',
      { children: ['فاتورة', ' خفي'] },
      { children: ['Invoice', ' خفي'] },
    ],
    [
      'an entry does not swallow the sentence behind it',
      'p',
      { children: ['خصم 5%', ' — ', 'فاتورة'] },
      { children: ['Discount 5%', ' — ', 'Invoice'] },
    ],
    [
      'nor one that leaves its value out',
      'p',
      { children: ['اكتب اسم الـصنف وسعره.', ' فاتورة'] },
      { children: ['Type its name and price.', ' Invoice'] },
    ],
    [
      'a name inside an entry that was written for both',
      'p',
      { children: ['دفعة إلى ', 'سعيد'] },
      { children: 'Payment to سعيد' },
    ],
    ['an option keeps its value', 'option', { children: 'فاتورة' }, { children: 'Invoice', value: 'فاتورة' }],
    [
      'labels and hints are texts',
      'input',
      { placeholder: 'فاتورة', title: 'فاتورة' },
      { placeholder: 'Invoice', title: 'Invoice' },
    ],
    ['a value is none', 'input', { value: 'فاتورة' }, { value: 'فاتورة' }],
    ['code is shown as it is', 'pre', { children: 'فاتورة' }, { children: 'فاتورة' }],
    [
      'lists are followed to the fourth level only',
      'p',
      { children: [[[['فاتورة', ['فاتورة']]]]] },
      { children: [[[['Invoice', ['فاتورة']]]]] },
    ],
  ])('%s', (_rule, type, given, expected) => {
    // The copy shows that the caller’s props are not written to: changes go into a new record and
    // new lists.
    const before = structuredClone(given)
    expect(translateProps(type, given)).toEqual(expected)
    expect(given).toEqual(before)
  })

  it('gives back the same record and lists when nothing is Arabic', () => {
    const props = { children: ['Total', 5], title: 'x' }
    // `toBe` asks for the very same object, so an element without Arabic must cost no copy of its
    // props.
    expect(translateProps('p', props)).toBe(props)
  })
})

// Stored text may hold people’s own words, so a result with Arabic left in it needs a template
// that opens with at least two words. “دفعة إلى” does; “الحد” alone does not, and the note about
// the table stays. The last row has 505 characters, over the limit of 500 for stored texts.
it.each([
  ['what the system wrote', 'خصم 5%', 'Discount 5%'],
  ['the same with a name in it', 'دفعة إلى شركة النور', 'Payment to شركة النور'],
  ['a note that begins like a sentence of its own', 'الحد الأعلى للطاولة', 'الحد الأعلى للطاولة'],
  ['one so long that somebody must have typed it', `خصم ${'5'.repeat(500)}%`, `خصم ${'5'.repeat(500)}%`],
])('a stored text: %s', (_case, text, shown) => expect(storedTextInEnglish(text)).toBe(shown))
