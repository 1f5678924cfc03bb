import { mountPage } from '@shared/ui/mountPage';
import SettingsContainer from './SettingsContainer.vue';

mountPage(SettingsContainer, 'settings');
