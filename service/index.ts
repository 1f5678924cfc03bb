import { runService } from './program';

await runService();
