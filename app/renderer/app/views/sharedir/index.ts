import { placeholderPage } from '../recipe/placeholderPage';

export default placeholderPage('共享组');
