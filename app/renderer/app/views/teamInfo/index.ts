import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('团队信息');
