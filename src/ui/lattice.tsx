/** Eight-pointed stars with crosses between them, as on the tiles of old markets; lies behind its neighbours. */
export function Lattice() {
  return (
    <svg aria-hidden className="absolute inset-0 -z-10 size-full text-white/[0.055]">
      <defs>
        <pattern id="lattice" width="96" height="96" patternUnits="userSpaceOnUse">
          <path
            fill="none"
            stroke="currentColor"
            strokeWidth="1.5"
            d="m48 0 14 14h20v20l14 14-14 14v20H62L48 96 34 82H14V62L0 48l14-14V14h20z"
          />
        </pattern>
      </defs>
      <rect width="100%" height="100%" fill="url(#lattice)" />
    </svg>
  )
}
