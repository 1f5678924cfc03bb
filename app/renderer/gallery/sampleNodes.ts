import { FileNode } from '../app/core/fileNode';

/** The folder of the design's pictures. */
export function sampleFolder(): FileNode {
  const today = new Date();
  const at = (days: number, hour: number, minute: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() - days, hour, minute).getTime();
  const folder = new FileNode({ dir_key: 'work', dir_name: '工作' });
  const root = new FileNode({ dir_key: 'root', dir_name: '全部' });
  root.addNode(folder);
  folder.addNodes([
    ...[
      ['产品设计', at(0, 9, 12)],
      ['旅行照片 2026', at(1, 21, 40)],
      ['项目资料', at(6, 18, 3)],
    ].map(
      ([name, time]) => new FileNode({ dir_key: `d-${name}`, dir_name: name, dir_mtime: time }),
    ),
    ...(
      [
        ['季度总结.docx', at(0, 10, 26), 1_258_291],
        ['预算表.xlsx', at(0, 8, 55), 395_264],
        ['发布会方案.pptx', at(1, 17, 31), 25_794_969],
        ['合同扫描件.pdf', at(4, 14, 20), 6_081_740],
        ['海边日落.jpg', at(5, 19, 5), 3_565_158],
        ['演示录屏.mp4', at(8, 11, 47), 327_155_712],
        ['素材打包.zip', at(10, 9, 30), 1_159_641_169],
      ] as const
    ).map(
      ([name, time, size]) =>
        new FileNode({ file_id: `f-${name}`, filename: name, file_mtime: time, file_size: size }),
    ),
  ]);
  folder.setLoadDone(true);
  return folder;
}

export function largeFolder(count: number): FileNode {
  const folder = new FileNode({ dir_key: 'large', dir_name: '很多文件' });
  const extensions = ['docx', 'xlsx', 'pdf', 'jpg', 'mp4', 'zip', 'txt', 'mp3'];
  folder.addNodes(
    Array.from({ length: count }, (_, index) =>
      index < count / 20
        ? new FileNode({ dir_key: `d${index}`, dir_name: `文件夹 ${index}`, dir_mtime: Date.now() })
        : new FileNode({
            file_id: `f${index}`,
            filename: `文件 ${index}.${extensions[index % extensions.length]}`,
            file_mtime: Date.now() - index * 60_000,
            file_size: index * 1000,
          }),
    ),
  );
  folder.setLoadDone(true);
  return folder;
}
