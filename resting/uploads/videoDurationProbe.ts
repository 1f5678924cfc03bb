export const videoDurationProbe = {
  /** In milliseconds. It never calls back for a video whose metadata can't be loaded. */
  getLongTimeByFile(file: File, callback: (duration?: number) => void): void {
    if (typeof URL.createObjectURL !== 'function') return callback();
    const video = document.createElement('video');
    const address = URL.createObjectURL(file);
    video.preload = 'metadata';
    video.onerror = () => URL.revokeObjectURL(address);
    video.onloadedmetadata = () => {
      URL.revokeObjectURL(address);
      callback(Number.isFinite(video.duration) ? Math.trunc(video.duration * 1000) : undefined);
    };
    video.src = address;
  },
};
