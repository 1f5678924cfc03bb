import { placeholderPage } from '../placeholderPage';

export default placeholderPage('团队分享');
