/** Asked before a quit and a reload, while the service doesn't have all that the user wrote. */
export const unsavedTexts = {
  lost: '您可能有数据没有保存，或有操作尚未完成',
  kept: '有内容还没有上传到云端。它已保存在本机，重新打开后会继续上传',
};
