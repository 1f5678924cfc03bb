import { reactive, ref, watch, type ShallowRef } from 'vue';
import type { PlayerDesk, Quality, Video } from '../messages';

export type PlaybackState = 'loading' | 'playing' | 'paused' | 'ended' | 'failed';

const VOLUME_KEY = 'volume';

/** What the page shows of the video element, and what it can do with it. */
export interface Playback {
  state: PlaybackState;
  time: number;
  duration: number;
  buffered: number;
  /** False while only the sound can be played. */
  hasPicture: boolean;
  /** From 0 to 1; 0 while muted. */
  volume: number;
  quality: Quality;
  toggle(): void;
  seek(time: number): void;
  setVolume(volume: number): void;
  toggleSound(): void;
  /** Goes on at the same place. */
  setQuality(quality: Quality): void;
  retry(): void;
  /** Listeners for the video element. */
  listeners: Record<string, () => void>;
}

export function usePlayback(
  element: ShallowRef<HTMLVideoElement | null>,
  video: ShallowRef<Video | undefined>,
  desk: PlayerDesk,
): Playback {
  let wantsToPlay = true;
  const lastVolume = ref(1);

  const playback: Playback = reactive({
    state: 'loading',
    time: 0,
    duration: 0,
    buffered: 0,
    hasPicture: true,
    volume: Number(localStorage.getItem(VOLUME_KEY) ?? 1),
    quality: 'original',
    toggle() {
      const player = element.value;
      if (!player || playback.state === 'failed') return;
      wantsToPlay = player.paused || player.ended;
      if (wantsToPlay) start();
      else player.pause();
    },
    seek(time) {
      const player = element.value;
      if (!player || playback.state === 'failed') return;
      player.currentTime = Math.min(Math.max(0, time), playback.duration);
      playback.time = player.currentTime;
    },
    setVolume(volume) {
      playback.volume = Math.min(1, Math.max(0, volume));
      if (playback.volume > 0) lastVolume.value = playback.volume;
      localStorage.setItem(VOLUME_KEY, String(playback.volume));
      if (element.value) element.value.volume = playback.volume;
    },
    toggleSound: () => playback.setVolume(playback.volume > 0 ? 0 : lastVolume.value),
    setQuality(quality) {
      playback.quality = quality;
      load(playback.time);
    },
    retry: () => load(playback.time),
    listeners: {
      timeupdate: () => (playback.time = element.value!.currentTime),
      durationchange: () => (playback.duration = element.value!.duration || 0),
      loadeddata: () => {
        playback.hasPicture = element.value!.videoWidth > 0 || showOther();
      },
      progress: () => (playback.buffered = bufferedEnd(element.value!)),
      waiting: () => (playback.state = 'loading'),
      playing: () => (playback.state = 'playing'),
      canplay: () => {
        if (element.value!.paused && playback.state === 'loading') playback.state = 'paused';
      },
      pause: () => {
        if (playback.state === 'playing') playback.state = 'paused';
      },
      ended: () => {
        playback.state = 'ended';
        desk.report('end');
      },
      error: onError,
    },
  });

  function load(time: number): void {
    const player = element.value;
    const stream = video.value?.streams.find(({ quality }) => quality === playback.quality);
    if (!player || !stream) return;
    playback.state = 'loading';
    player.src = stream.address;
    player.volume = playback.volume;
    player.currentTime = time;
    if (wantsToPlay) start();
  }

  function start(): void {
    element.value?.play().catch(() => {});
  }

  /** A picture that the browser can't decode may exist in a form that it can. */
  function showOther(): boolean {
    const hasOther = video.value?.streams.some(({ quality }) => quality === 'high');
    if (playback.quality !== 'original' || !hasOther) return false;
    playback.setQuality('high');
    return true;
  }

  function onError(): void {
    if (showOther()) return;
    playback.state = 'failed';
    desk.report('error');
  }

  watch(
    [element, video],
    () => {
      const first = video.value?.streams[0];
      if (!element.value || !first) return;
      Object.assign(playback, { time: 0, duration: 0, buffered: 0, quality: first.quality });
      wantsToPlay = true;
      load(0);
      desk.report('play');
    },
    { flush: 'post' },
  );
  return playback;
}

function bufferedEnd({ buffered, currentTime }: HTMLVideoElement): number {
  for (let index = 0; index < buffered.length; index++) {
    if (buffered.start(index) <= currentTime && currentTime <= buffered.end(index)) {
      return buffered.end(index);
    }
  }
  return currentTime;
}
