import './boot/older-browsers.ts'
import '#src/styles.css'
import { bridgeOnlineState } from './boot/online-bridge.ts'
import { maintainServiceWorker } from './boot/service-worker-upkeep.ts'
import { watchUserChange } from './boot/user-change.ts'
import { reloadAfterFailedModules } from './routes/module-reload.ts'
import { startApp } from './start.tsx'

watchUserChange()
bridgeOnlineState()
reloadAfterFailedModules()
// The worker fetches the whole application: the first screen goes first.
void startApp().finally(maintainServiceWorker)
