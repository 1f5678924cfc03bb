// Sends one fixed message as soon as the worker starts.
postMessage('from worker');
