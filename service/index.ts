import '@base/warmUp';
import { runService } from './program';

await runService();
