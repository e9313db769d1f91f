import { numericSetting } from '../settings/numeric-setting.ts'

export type LoyaltySettings = {
  enabled: boolean
  /** Points for each 100 of a sale. */
  earnRate: number
  /** What a point pays for. */
  pointValue: number
}

export const loyaltySettings = (settings: Record<string, string>): LoyaltySettings => ({
  enabled: ['1', 'true'].includes(settings.loyalty_enabled ?? ''),
  earnRate: numericSetting(settings, 'loyalty_earn_rate', 0),
  pointValue: numericSetting(
    settings,
    settings.loyalty_redeem_value === undefined ? 'loyalty_redeem_rate' : 'loyalty_redeem_value',
    0,
  ),
})
