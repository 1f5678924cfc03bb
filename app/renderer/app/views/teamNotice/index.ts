import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('通知');
