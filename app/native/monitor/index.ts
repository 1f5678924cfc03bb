/** The event monitor on Linux. `app/native/sdk/monitor` describes it. */
export { EventMonitor } from './eventMonitor';
