/**
 * Entries that the server writes by itself, with the change they tell of. What a client reports under these keys
 * would stand there twice, or not be true.
 */
export const writtenWithTheChange: ReadonlySet<string> = new Set([
  'login',
  'logout',
  'login_failed',
  'user_locked',
  'password_change',
  'passkey_registered',
  'passkey_deleted',
  'mfa_enrolled',
  'mfa_factor_deleted',
  'device_revoked',
  'device_renamed',
  'device_forgotten',
  'supervisor_pin_set',
  'supervisor_pin_cleared',
  'supervisor_pin_approved',
  'supervisor_pin_failed',
  'account_deletion_requested',
  'staff_created',
  'staff_updated',
  'staff_activated',
  'staff_deactivated',
  'staff_password_reset',
])
