import type { Component } from 'vue';
import { router } from '@core/router';
import { isOldIE } from '@resting/isOldIE';

type LoadPage = () => Promise<{ default: Component }>;

/**
 * A view's module is loaded on its first visit; its entry registers the view's store module. The
 * route's name is the view's alias. A folder route ends with the folder's key.
 */
const views: [name: string, path: string, load: LoadPage][] = [
  ['disk', '/disk:folder(/folder/[^/]+)?', () => import('@views/disk')],
  ['recent', '/disk/recent', () => import('@views/recent')],
  ['doc', '/disk/doc', () => import('@views/doc')],
  ['photo', '/disk/photo', () => import('@views/photo')],
  ['time', '/disk/time', () => import('@views/time')],
  ['video', '/disk/video', () => import('@views/video')],
  ['audio', '/disk/audio', () => import('@views/audio')],
  ['recycle', '/disk/recycle', () => import('@views/recycle')],
  ['share', '/disk/share', () => import('@views/share')],
  ['safebox', '/disk/safebox', () => import('@views/safebox')],
  ['note', '/disk/note', () => (isOldIE() ? import('@resting/notes') : import('@views/zvnote'))],
  ['sharedir', '/disk/sharedir/:id?', () => import('@views/sharedir')],
  ['taskmanager', '/disk/taskmanager', () => import('@views/taskmanager')],
  ['teamFile', '/team:team(/[^/]+)?:folder(/folder/[^/]+)?', () => import('@views/teamFile')],
  ['teamInfo', '/team/:team/info', () => import('@views/teamInfo')],
  ['teamMember', '/team/:team/member', () => import('@views/teamMember')],
  ['teamNotice', '/team/:team/notice', () => import('@views/teamNotice')],
  ['teamRecord', '/team/:team/record', () => import('@views/teamRecord')],
  ['teamRecycle', '/team/:team/recycle', () => import('@views/teamRecycle')],
  ['teamShare', '/team/:team/share', () => import('@views/teamShare')],
];

/** Every view is shown within the frame. Without a view in its address the page shows the drive. */
export function addViewRoutes(frame: Component): void {
  router.addRoute({
    path: '/',
    redirect: '/disk',
    component: frame,
    children: views.map(([name, path, load]) => ({ name, path, component: load })),
  });
}
