import { randomInt } from 'node:crypto'
import type { ZatcaConfig } from '#src/domain/einvoice/unit.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import type { TestStore } from './store.ts'

/** A unit as its owner first describes it: with a long name that XML has to escape, and without an address. */
export const unitConfig = (
  environment: ZatcaConfig['environment'],
  vatNumber = newVatNumber(),
): ZatcaConfig => ({
  organization_name: 'مؤسسة «النور» & أولاده <الرياض> لتجارة السيارات والذهب والمواد الغذائية بالجملة',
  organization_unit: 'الفرع الرئيسي',
  vat_number: vatNumber,
  cr_number: '',
  invoice_type_flag: '1100',
  environment,
  national_address: {
    country: 'SA',
    city: '',
    district: '',
    street: '',
    building_no: '',
    additional_no: '',
    postal_code: '',
  },
})

const newVatNumber = () => `3${String(randomInt(1e12)).padStart(13, '0')}3`

/** From then on every sale and refund of the store gets its document. Answers the VAT number. */
export async function connectToAuthority(
  store: TestStore,
  environment: ZatcaConfig['environment'] = 'mock',
): Promise<string> {
  const config = unitConfig(environment)
  await zatcaService.saveConfig(store.owner, config)
  await zatcaService.onboard(store.owner, '123456')
  return config.vat_number
}
