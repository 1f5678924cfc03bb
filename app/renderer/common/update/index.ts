import { createApp } from 'vue';
import '@static/styles/tokens.css';
import '@static/styles/base.css';
import '@static/styles/controls.css';
import UpdatePage from './UpdatePage.vue';

createApp(UpdatePage).mount('#app');
