/** Keys of the query cache. Their first element names what is read: pages refresh by it, the device stores by it. */
export const queryKeys = {
  list: <P>(name: string, params?: P): readonly [string] | readonly [string, P] =>
    params === undefined ? [name] : [name, params],
  one: (name: string, id: string): readonly [string, string] => [name, id],
  rpc: <P>(procedure: string, params: P): readonly ['rpc', string, P] => ['rpc', procedure, params],
}
