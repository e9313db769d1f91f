import { storeSetting } from '#src/core/settings/store-settings-table.ts'

export type LoyaltySettings = {
  enabled: boolean
  /** Points for each 100 of a sale. */
  earnRate: number
  /** What a point pays for. */
  pointValue: number
}

export const loyaltySettings = (settings: Record<string, string>): LoyaltySettings => ({
  enabled: storeSetting('loyalty_enabled', settings),
  earnRate: storeSetting('loyalty_earn_rate', settings),
  pointValue: storeSetting('loyalty_redeem_value', settings),
})
