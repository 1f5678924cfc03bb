import { FileNode } from '@shared/model/fileNode';

/** The folder of the design's pictures. */
export function sampleFolder({ withPictures = false } = {}): FileNode {
  const pictures = withPictures ? samplePictures : [];
  const today = new Date();
  const at = (days: number, hour: number, minute: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() - days, hour, minute).getTime();
  const folder = new FileNode({ dir_key: 'work', dir_name: '工作' });
  const root = new FileNode({ dir_key: 'root', dir_name: '全部' });
  root.addNode(folder);
  folder.addNodes([
    ...(
      [
        ['产品设计', at(0, 9, 12)],
        ['旅行照片 2026', at(1, 21, 40)],
        ['项目资料', at(6, 18, 3)],
      ] as const
    ).map(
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
    ...pictures.map(
      ([name, from, to]) =>
        new FileNode({
          file_id: `p-${name}`,
          filename: name,
          file_mtime: at(3, 12, 0),
          file_size: 2_936_012,
          ext_info: { https_url: gradient(from, to), long_time: 83_000 },
        }),
    ),
  ]);
  folder.setLoadDone(true);
  return folder;
}

const samplePictures = [
  ['森林.heic', '#a8e6cf', '#3fa9d0'],
  ['晚霞.png', '#f9b9a0', '#f7718c'],
  ['一段名字很长很长很长的旅行录像.mp4', '#8ec5fc', '#e0c3fc'],
] as const;

function gradient(from: string, to: string): string {
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256">
    <linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>
    <rect width="256" height="256" fill="url(#g)"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}#`;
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
