// untranslated file: the goods, customers and suppliers of a made-up grocery are data.
import type { Database, Db } from '../database/connection.ts'
import { hashSecret } from '../identity/passwords.ts'
import { openStock } from '../posting/goods/stock-value.ts'
import { addMember, createStore, drawPassword } from './stores.ts'

export interface DemoPerson {
  role: string
  email: string
  password: string
}

/** The store that a first start shows: a Saudi grocery with an owner, a cashier and a shelf worth looking at. */
export async function seedDemo(database: Database): Promise<DemoPerson[]> {
  const owner = { role: 'owner', email: 'owner@demo.store', password: drawPassword() }
  const cashier = { role: 'cashier', email: 'cashier@demo.store', password: drawPassword() }
  const passwordHash = await hashSecret(cashier.password)
  const store = {
    slug: 'demo',
    name: 'بقالة الواحة',
    businessType: 'grocery',
    country: 'SA',
    owner: { email: owner.email, name: 'عبدالله الحربي', password: owner.password },
  }
  await createStore(database, store, async (db) => {
    await addMember(db, { email: cashier.email, name: 'نورة السالم', role: 'cashier', passwordHash })
    await fillShelves(db)
    await addPeople(db)
  })
  return [owner, cashier]
}

/** Name, price, cost, stock, then what only some have. */
type Goods = [name: string, price: number, cost: number, stock: number, more?: Partial<Extra>]
interface Extra {
  unit: string
  min: number
  wholesale: number
  /** Pieces in a carton, and its price. */
  carton: [pieces: number, price: number]
  tiers: [quantity: number, price: number][]
  zeroRated: boolean
}

const shelves: Record<string, Goods[]> = {
  'ألبان وبيض': [
    ['حليب طازج كامل الدسم 1 لتر', 6, 4.6, 64, { min: 12, carton: [12, 66] }],
    ['حليب طازج قليل الدسم 2 لتر', 11.5, 9.1, 28, { min: 8 }],
    ['لبن رائب 1.75 لتر', 9, 7, 31],
    [
      'زبادي طبيعي 170 جم',
      1.75,
      1.2,
      120,
      {
        min: 24,
        tiers: [
          [6, 1.6],
          [12, 1.5],
        ],
      },
    ],
    ['لبنة كريمية 400 جم', 12.5, 9.4, 22],
    ['جبنة بيضاء 500 جم', 15.95, 12.2, 18],
    ['جبنة شرائح 20 شريحة', 13.5, 10.3, 26],
    ['زبدة غير مملحة 400 جم', 21, 16.8, 14],
    ['بيض بلدي 30 حبة', 21.5, 17.5, 40, { unit: 'طبق', min: 10 }],
  ],
  'خبز ومخبوزات': [
    ['خبز توست أبيض كبير', 5.5, 3.9, 36, { min: 10 }],
    ['خبز توست بالحبوب', 7.25, 5.2, 20],
    ['خبز عربي 5 أرغفة', 2, 1.2, 48, { min: 15 }],
    ['كرواسون سادة 6 حبات', 9.5, 6.8, 12],
    ['كعك بالسمسم 400 جم', 8, 5.6, 4, { min: 8 }],
  ],
  مشروبات: [
    ['مياه شرب 330 مل', 1, 0.45, 400, { min: 80, carton: [40, 16], tiers: [[12, 0.75]] }],
    ['مياه شرب 1.5 لتر', 2.25, 1.2, 180, { min: 36, carton: [12, 21] }],
    ['عصير برتقال 1 لتر', 8.5, 6.1, 34],
    ['عصير مانجو 200 مل', 1.75, 1.1, 140, { carton: [24, 36] }],
    ['مشروب غازي كولا 330 مل', 2.5, 1.7, 210, { min: 48, carton: [24, 52] }],
    ['مشروب شعير بالليمون 330 مل', 3.5, 2.4, 96],
    ['شاي أسود 100 كيس', 14.95, 11, 44],
    ['قهوة عربية بالهيل 500 جم', 32, 24.5, 19, { min: 6 }],
    ['قهوة سريعة التحضير 190 جم', 38.5, 30.2, 11],
  ],
  'أرز وبقوليات': [
    ['أرز بسمتي 5 كجم', 46.95, 38, 30, { unit: 'كيس', min: 8, wholesale: 43 }],
    ['أرز بسمتي 10 كجم', 89, 73.5, 16, { unit: 'كيس', min: 5, wholesale: 83 }],
    ['عدس أحمر 1 كجم', 8.75, 6.2, 42],
    ['حمص حب 1 كجم', 10.5, 7.6, 27],
    ['فاصوليا بيضاء 1 كجم', 11.25, 8.3, 21],
    ['مكرونة سباغيتي 500 جم', 4.25, 2.9, 88, { carton: [20, 76] }],
    ['طحين أبيض 2 كجم', 7.5, 5.6, 3, { min: 10 }],
  ],
  'معلبات وصلصات': [
    ['تونة بزيت دوار الشمس 170 جم', 6.95, 4.9, 130, { min: 24, tiers: [[4, 6.5]] }],
    ['فول مدمس 400 جم', 3.75, 2.5, 96],
    ['ذرة حلوة 340 جم', 4.95, 3.4, 58],
    ['معجون طماطم 135 جم', 2.25, 1.4, 160, { carton: [48, 96] }],
    ['كاتشب 570 جم', 9.5, 6.9, 33],
    ['زيت دوار الشمس 1.5 لتر', 19.95, 15.8, 40, { min: 10, wholesale: 18.5 }],
    ['زيت زيتون بكر 500 مل', 34, 26, 15],
    ['ملح طعام 700 جم', 2, 1, 75],
    ['سكر ناعم 5 كجم', 22.5, 18.4, 24, { unit: 'كيس' }],
  ],
  'حلويات وتسالي': [
    ['شوكولاتة بالحليب 45 جم', 3.5, 2.3, 150, { min: 30, tiers: [[3, 3.25]] }],
    ['بسكويت بالتمر 16 حبة', 11.5, 8.2, 46],
    ['رقائق بطاطس مملحة 160 جم', 7, 4.9, 60],
    ['مكسرات مشكلة 250 جم', 24.5, 18, 17],
    ['تمر سكري 1 كجم', 28, 19.5, 38, { wholesale: 25 }],
    ['علكة نعناع 10 حبات', 2, 1.1, 90],
  ],
  'خضار وفواكه': [
    ['طماطم', 6.5, 4.1, 42.5, { unit: 'كجم', min: 10 }],
    ['بطاطس', 4.95, 3, 65, { unit: 'كجم', min: 15 }],
    ['بصل أحمر', 4.5, 2.7, 51, { unit: 'كجم' }],
    ['موز', 6.95, 4.6, 28.4, { unit: 'كجم' }],
    ['تفاح أحمر', 8.95, 6.1, 33.2, { unit: 'كجم' }],
    ['ليمون', 9.5, 6.4, 2.5, { unit: 'كجم', min: 5 }],
  ],
  'منظفات ومنزل': [
    ['سائل غسيل صحون 1 لتر', 12.95, 9.1, 37],
    ['مسحوق غسيل 3 كجم', 39.5, 31, 18, { min: 5 }],
    ['مناديل وجه 5 علب', 16.5, 11.8, 44, { min: 12, carton: [6, 92] }],
    ['أكياس نفايات 30 كيس', 13.5, 9, 26],
    ['معقم أرضيات 2 لتر', 18.95, 13.6, 16],
  ],
  'العناية الشخصية': [
    ['شامبو للشعر العادي 400 مل', 21.5, 15.4, 23],
    ['معجون أسنان 100 مل', 9.95, 6.8, 52],
    ['صابون يد سائل 500 مل', 11.5, 7.9, 30],
    ['مسكّن ألم 24 قرصاً', 7.5, 5.1, 35, { zeroRated: true }],
    ['حفاضات أطفال مقاس 4', 52, 42.5, 12, { unit: 'عبوة', min: 4 }],
  ],
}

async function fillShelves(db: Db): Promise<void> {
  const zeroRate = await db.value<string>`select id from tax_rates where kind = 'zero'`
  let count = 0
  const products = []
  for (const [order, [name, goods]] of Object.entries(shelves).entries()) {
    const category = await db.value<string>`
      insert into categories (name, sort_order) values (${name}, ${order}) returning id`
    for (const [product, price, cost, stock, more = {}] of goods) {
      count += 1
      products.push({
        name: product,
        barcode: barcodeOf(628_100_400_000 + count * 37),
        category_id: category,
        unit: more.unit ?? 'قطعة',
        sell_price: price,
        wholesale_price: more.wholesale ?? null,
        min_stock: more.min ?? 5,
        tax_rate_id: more.zeroRated ? zeroRate : null,
        price_tiers: more.tiers?.map(([qty, tier]) => ({ qty, price: tier })) ?? null,
        units_json: more.carton
          ? [
              {
                name: 'كرتون',
                factor: more.carton[0],
                price: more.carton[1],
                barcode: barcodeOf(1_628_100_400_000 + count * 37),
              },
            ]
          : null,
        stock,
        cost,
      })
    }
  }
  const added = await db.rows<{ id: string; name: string }>`
    insert into products (name, barcode, category_id, unit, sell_price, wholesale_price, min_stock, tax_rate_id, price_tiers, units_json)
    select name, barcode, category_id, unit, sell_price, wholesale_price, min_stock, tax_rate_id, price_tiers, units_json
      from jsonb_populate_recordset(null::products, ${JSON.stringify(products)}::jsonb)
    returning id, name`
  const idOf = new Map(added.map((row) => [row.name, row.id]))
  await openStock(
    db,
    'رصيد افتتاحي',
    products.map(({ name, stock, cost }) => ({
      productId: idOf.get(name) as string,
      quantity: stock,
      unitCost: cost,
      renewsCost: true,
    })),
  )
}

/** An article number with its check digit: thirteen figures for a piece, fourteen for a carton. */
function barcodeOf(body: number): string {
  const digits = [...String(body)].map(Number)
  const sum = digits.reverse().reduce((total, digit, index) => total + digit * (index % 2 === 0 ? 3 : 1), 0)
  return `${body}${(10 - (sum % 10)) % 10}`
}

async function addPeople(db: Db): Promise<void> {
  await db.query(
    `insert into customers (name, phone, customer_type, credit_limit, address, vat_number)
     select * from (values
       ('محمد العتيبي', '0501234567', 'retail', 500, 'حي النرجس، الرياض', null),
       ('أم خالد', '0559876543', 'retail', 300, 'حي الياسمين، الرياض', null),
       ('فهد الدوسري', '0533344556', 'retail', 0, null, null),
       ('سارة القحطاني', '0547788990', 'retail', 0, null, null),
       ('مطعم البيت الشامي', '0112233445', 'wholesale', 5000, 'طريق العليا، الرياض', '310122393500003'),
       ('مقهى ركن الهيل', '0114455667', 'wholesale', 3000, 'حي الملقا، الرياض', '311455678900003')
     ) as c`,
  )
  await db.query(
    `insert into suppliers (name, phone, address) values
       ('شركة مراعي الشمال للألبان', '0114001000', 'المنطقة الصناعية الثانية، الرياض'),
       ('مؤسسة النخيل للمواد الغذائية', '0114002000', 'سوق الجملة، الرياض'),
       ('شركة ينابيع للمياه والمشروبات', '0114003000', 'الخرج'),
       ('مزارع الوادي للخضار والفواكه', '0114004000', 'سوق الخضار المركزي، الرياض')`,
  )
}
