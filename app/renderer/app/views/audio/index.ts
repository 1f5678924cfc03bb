import { placeholderPage } from '../placeholderPage';

export default placeholderPage('音乐');
