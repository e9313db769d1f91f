/*
 * Measures two things: the bare work of signing a document in this process, and how long a receipt
 * waits for its signature once the sale is posted. Signing is timed first, before a shop exists,
 * so that no requests run beside it. The shop must be connected to the authority before its sales
 * can be sent to be signed.
 */
import { randomUUID } from 'node:crypto'
import { drawKey, ownCertificate, readCertificate } from '#server/einvoice/certificates.ts'
import { simplified } from '#server/einvoice/document-xml.ts'
import { firstPih, signDocument } from '#server/einvoice/signature.ts'
import { connectToAuthority } from '#tests/harness/e-invoicing.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

/**
 * Sorts the given array in place; of an even number it takes the upper middle, the 31st of 60.
 */
const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] as number

export async function bench() {
  const signing = signingTime()
  const shop = await newStore({ type: 'grocery' })
  await connectToAuthority(shop)
  const product = await newProduct(shop, { stock_qty: 1_000_000 })
  const posting: number[] = []
  const waiting: number[] = []
  for (let turn = 0; turn < 60; turn++) {
    const start = performance.now()
    const { id } = await sell(shop.owner, saleOf([{ product, quantity: 1 }]))
    // One reading ends the posting and starts the wait, so no time is lost or counted twice
    // between them.
    const posted = performance.now()
    await shop.owner.auth('/zatca/sign', { kind: 'sale', id })
    posting.push(posted - start)
    waiting.push(performance.now() - posted)
  }
  // Shown as a multiple of posting, which depends less on the machine: a wait of 30 ms against 20
  // ms of posting gives 1.5 ×.
  const wait = middle(waiting)
  return [
    {
      name: 'signing an e-invoice of 40 lines, work of the server',
      value: `${signing.toFixed(1)} ms`,
      aim: 'under 20 ms',
    },
    {
      name: 'a receipt’s wait for its signed QR code, against posting the sale',
      value: `${(wait / middle(posting)).toFixed(1)} × (${wait.toFixed(1)} ms)`,
    },
  ]
}

/** Everything from the posted sale to the signed text: amounts, XML, hash, signature and QR code. */
function signingTime(): number {
  // Key and certificate are made once, outside the clock, while `readCertificate` is called again
  // for each document and counts.
  const key = drawKey()
  const subject = {
    commonName: 'bench',
    organization: 'متجر',
    unit: 'فرع',
    egsSerial: '1',
    vatNumber: '300000000000003',
    invoiceTypeFlag: '1100',
    address: '',
  }
  const certificate = ownCertificate(subject, key, new Date())
  const address = {
    street: 'طريق',
    building: '1234',
    additional: '',
    district: 'حي',
    city: 'الرياض',
    postal: '12211',
  }
  // The figures fit together: 2 × 8.6957 is 17.3914, with 15% tax 20.00. Forty such lines make the
  // total of 800, of which 800 × 15 / 115 = 104.35 is tax.
  const line = {
    name: 'أرز بسمتي هندي 5 كجم',
    quantity: 2,
    net: 17.3914,
    listPrice: 8.6957,
    rate: 15,
    reason: '',
  }
  // Number and counter differ from turn to turn, but every document starts from `firstPih`, so
  // none depends on the one before it.
  const times = Array.from({ length: 300 }, (_, icv) => {
    const start = performance.now()
    signDocument(
      {
        type: '388',
        subtype: simplified,
        number: `INV-${icv}`,
        uuid: randomUUID(),
        date: '2026-03-04',
        time: '10:00:00',
        seller: { name: 'متجر', vatNumber: subject.vatNumber, crNumber: '1010123456', address },
        buyer: null,
        paymentCode: '10',
        changes: null,
        lines: Array.from({ length: 40 }, () => ({ ...line, category: 'S' as const })),
        total: 800,
        tax: 104.35,
        icv,
        pih: firstPih,
      },
      key,
      readCertificate(certificate),
      new Date(),
    )
    return performance.now() - start
  })
  return middle(times)
}
