import { type QueryKey, useQueryClient } from '@tanstack/react-query'

/** For a button: has everything below these keys read again. */
export function useRefresh(keys: readonly QueryKey[]): () => void {
  const queries = useQueryClient()
  return () => {
    for (const queryKey of keys) void queries.invalidateQueries({ queryKey })
  }
}
