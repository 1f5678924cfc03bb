import { placeholderPage } from '../placeholderPage';

export default placeholderPage('通知');
