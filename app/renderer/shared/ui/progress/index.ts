export { oneAtATime, showWhile, trackProgress, type TrackedWork } from './trackProgress';
export { zvProgress } from './zvProgress';
