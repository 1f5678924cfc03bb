/** The event monitor on Linux. `app/native/api/monitor` describes it. */
export { EventMonitor } from './eventMonitor';
