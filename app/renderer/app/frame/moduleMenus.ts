/** A view of the main window, as menus and callers of `nav/switchModule` name it. */
export interface ModuleRecord {
  /** The name of the view's route and store module. */
  alias: string;
  path: string;
  name?: string;
  icon?: string;
  /** Whether the view has been loaded in this window's life. */
  visit?: boolean;
  /** Carries the badge of running transfers. */
  redhot?: boolean;
  /** For managers of the team space. */
  manager?: boolean;
  /** Carries the notice counts. */
  redHot?: boolean;
}

export function personMenu(): ModuleRecord[][] {
  return [
    [{ alias: 'recent', name: '最近', path: '/disk/recent', icon: 'icon-ren' }],
    [
      { alias: 'disk', name: '全部', path: '/disk', icon: 'icon-all' },
      { alias: 'doc', name: '文档', path: '/disk/doc', icon: 'icon-doc' },
      { alias: 'photo', name: '图片', path: '/disk/photo', icon: 'icon-pic' },
      { alias: 'video', name: '视频', path: '/disk/video', icon: 'icon-video' },
      { alias: 'audio', name: '音乐', path: '/disk/audio', icon: 'icon-music' },
    ],
    [
      { alias: 'time', name: '照片', path: '/disk/time', icon: 'icon-pho' },
      { alias: 'note', name: '笔记', path: '/disk/note', icon: 'icon-note' },
      {
        alias: 'sharedir',
        name: '共享组',
        path: '/disk/sharedir',
        icon: 'icon-group',
        visit: false,
      },
      { alias: 'safebox', name: '保险箱', path: '/disk/safebox', icon: 'icon-add-safebox' },
      { alias: 'share', name: '分享链接', path: '/disk/share', icon: 'icon-share' },
      { alias: 'recycle', name: '回收站', path: '/disk/recycle', icon: 'icon-trash' },
      transferList(),
    ],
  ];
}

export function teamMenu(): ModuleRecord[][] {
  return [
    [
      { alias: 'teamFile', name: '文件', path: '/team', icon: 'icon-file' },
      { alias: 'teamShare', name: '分享记录', path: '/team/share', icon: 'icon-share' },
      { alias: 'teamRecycle', name: '回收站', path: '/team/recycle', icon: 'icon-trash' },
    ],
    [
      { alias: 'teamMember', name: '成员和群组', path: '/team/member', icon: 'icon-mem' },
      {
        alias: 'teamRecord',
        name: '操作记录',
        path: '/team/record',
        icon: 'icon-record',
        manager: true,
      },
      {
        alias: 'teamInfo',
        name: '团队信息',
        path: '/team/info',
        icon: 'icon-card',
        manager: true,
      },
    ],
    [
      {
        alias: 'teamNotice',
        name: '消息通知',
        path: '/team/notice',
        icon: 'icon-msg',
        redHot: true,
      },
      transferList(),
    ],
  ];
}

function transferList(): ModuleRecord {
  return {
    alias: 'taskmanager',
    name: '任务列表',
    path: '/disk/taskmanager',
    icon: 'icon-tasks',
    redhot: true,
  };
}
