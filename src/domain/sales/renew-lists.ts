import { queryClient } from '#src/core/query-client.ts'

const documentLists = ['orders', 'repair_orders', 'appointments', 'pos-appointments']

/**
 * Has the lists that offer this document read again although nobody looks at them now: without a line they are all that the next
 * one sees, and nobody may be asked to pay it twice.
 */
export const renewListsOf = (documentId: string): Promise<void> =>
  queryClient.refetchQueries({
    type: 'inactive',
    predicate: ({ queryKey, options, state }) =>
      documentLists.includes(String(queryKey[0])) &&
      options.queryFn !== undefined &&
      JSON.stringify(state.data ?? null).includes(documentId),
  })
