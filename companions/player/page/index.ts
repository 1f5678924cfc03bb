import { createApp, h, shallowRef } from 'vue';
import '@static/styles/tokens.css';
import '@static/styles/base.css';
import { VIDEO_CHANNEL, type PlayerDesk, type Video } from '../messages';
import PlayerPage from './PlayerPage.vue';

const desk = desktop.remote.get('player') as PlayerDesk;
const video = shallowRef<Video>();
desktop.on(VIDEO_CHANNEL, (_event, next: Video) => (video.value = next));
video.value = desk.readVideo();
createApp(() => h(PlayerPage, { desk, video: video.value })).mount('#app');
