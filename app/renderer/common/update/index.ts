import { mountPage } from '@shared/ui/mountPage';
import UpdatePage from './UpdatePage.vue';

mountPage(UpdatePage, 'update');
