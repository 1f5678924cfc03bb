import { createApp } from 'vue';
import '@static/styles/tokens.css';
import '@static/styles/base.css';
import '@static/styles/controls.css';
import type { SignInDesk } from '../screen/messages';
import SignInPage from './SignInPage.vue';

const desk = desktop.remote.get('signIn') as SignInDesk;
createApp(SignInPage, { desk, facts: desk.readFacts() }).mount('#app');
