import { placeholderPage } from '../placeholderPage';

export default placeholderPage('文档');
