import { placeholderPage } from '../placeholderPage';

export default placeholderPage('团队文件');
