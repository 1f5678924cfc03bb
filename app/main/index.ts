import '@base/warmUp';
import { startApp } from './startup';

await startApp();
