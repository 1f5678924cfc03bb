export { oneAtATime, showUntil, showWhile, trackProgress } from './trackProgress';
export { zvProgress } from './zvProgress';
