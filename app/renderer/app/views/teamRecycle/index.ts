import { placeholderPage } from '../placeholderPage';

export default placeholderPage('团队回收站');
