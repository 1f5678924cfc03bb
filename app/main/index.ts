import { startApp } from './startup';

// Not awaited: what it loads on its way shares code with this file, and would wait for it in turn.
void startApp();
