/** The providers' own marks, in the colours that they prescribe. */

export const GoogleMark = () => (
  <svg aria-hidden width={18} height={18} viewBox="0 0 48 48">
    <path
      fill="#4285F4"
      d="M45.1 24.5c0-1.6-.1-2.7-.4-3.9H24v7.1h12.1c-.2 1.8-1.6 4.5-4.5 6.3l-.1.3 6.6 5.1.5.1c4.1-3.9 6.5-9.5 6.5-15"
    />
    <path
      fill="#34A853"
      d="M24 46c5.9 0 10.9-2 14.6-5.3l-7-5.4c-1.8 1.3-4.3 2.2-7.6 2.2-5.8 0-10.7-3.8-12.5-9.1h-.3l-6.8 5.3-.1.3C7.9 41.1 15.4 46 24 46"
    />
    <path
      fill="#FBBC05"
      d="M11.5 28.4c-.5-1.4-.7-2.8-.7-4.4s.3-3 .7-4.4v-.3l-6.9-5.4-.3.1A22 22 0 0 0 2 24c0 3.6.9 6.9 2.4 9.9z"
    />
    <path
      fill="#EB4335"
      d="M24 10.5c4.1 0 6.8 1.8 8.4 3.3l6.1-6C34.8 4.3 29.9 2 24 2 15.4 2 7.9 6.9 4.3 14.1l7.1 5.5c1.9-5.3 6.8-9.1 12.6-9.1"
    />
  </svg>
)

/**
 * Four squares of 10 by 10 units in a box of 23: starting at 1 and 12, they leave a margin of 1 on
 * each side and a gap of 1 between them (1 + 10 + 1 + 10 + 1). The drawing is hidden from screen
 * readers, so the text beside it must name the provider.
 */
export const MicrosoftMark = () => (
  <svg aria-hidden width={18} height={18} viewBox="0 0 23 23">
    <path fill="#F25022" d="M1 1h10v10H1z" />
    <path fill="#7FBA00" d="M12 1h10v10H12z" />
    <path fill="#00A4EF" d="M1 12h10v10H1z" />
    <path fill="#FFB900" d="M12 12h10v10H12z" />
  </svg>
)
