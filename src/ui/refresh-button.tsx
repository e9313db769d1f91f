import { Button } from './button.tsx'

export interface RefreshButtonProps {
  query: { isRefetching: boolean; refetch: () => unknown }
  disabled?: boolean
}

/** Reads again what a part of the screen shows. */
export function RefreshButton({ query, disabled }: RefreshButtonProps) {
  return (
    <Button
      size="sm"
      icon="repeat"
      loading={query.isRefetching}
      disabled={disabled}
      onClick={() => void query.refetch()}
    >
      تحديث
    </Button>
  )
}
