/*
 * Lists, renames, revokes and forgets a store's devices through server procedures, whose answers
 * are checked against the schemas given here. The query keys let a caller refresh the device lists
 * and the activity log together after a change, as nothing here touches the cache itself.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { useIsAdmin } from '#src/access/use-access.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { activityQueries } from '../activity/activity-log.ts'
import { type Device, storeDevice, thisDeviceKey } from './this-device.ts'

/**
 * An answer without `devices` reads as an empty list, but a null there is refused: the default
 * stands in for undefined only.
 */
const deviceList = z.object({ devices: z.array(storeDevice).default([]) })
export type DeviceList = z.output<typeof deviceList>

export const consoleDevicesKey = ['rpc', 'console_devices'] as const

/** What shows devices or what was done with them. */
export const deviceQueries = [consoleDevicesKey, thisDeviceKey, ...activityQueries] as const

const renameMine = rpcObject('my_device_rename', storeDevice)
const list = rpcObject('console_devices', deviceList)
const rename = rpcObject('console_device_rename', storeDevice)
/**
 * Revoking and forgetting answer with the whole list, unlike a rename, which answers with the one
 * device.
 */
const revoke = rpcObject('console_device_revoke', deviceList)
const forget = rpcObject('console_device_forget', deviceList)

export const devicesApi = {
  renameMine: (api: ApiClient, name: string): Promise<Device> => renameMine(api, { p_name: name.trim() }),
  list: (api: ApiClient): Promise<DeviceList> => list(api),
  rename: (api: ApiClient, id: string, name: string): Promise<Device> =>
    rename(api, { p_device_id: id, p_name: name.trim() }),
  revoke: (api: ApiClient, id: string): Promise<DeviceList> => revoke(api, { p_device_id: id }),
  forget: (api: ApiClient, id: string): Promise<DeviceList> => forget(api, { p_device_id: id }),
}

/** The server lists the store's devices for owners and admins alone. */
export const useCanManageDevices = useIsAdmin

/**
 * The role isn't checked here: the caller decides through `enabled`, and a list younger than 30
 * seconds is reused when the hook mounts again.
 */
export function useStoreDevices(enabled: boolean) {
  const api = useApi()
  return useQuery({
    queryKey: consoleDevicesKey,
    queryFn: () => devicesApi.list(api),
    enabled,
    staleTime: 30_000,
  })
}
