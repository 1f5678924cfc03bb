import { mountPage } from '@shared/ui/mountPage';
import PromlyPage from './PromlyPage.vue';

mountPage(PromlyPage, 'promly');
