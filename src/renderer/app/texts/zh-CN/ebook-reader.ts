export const ebookReader = {
  opening: '正在打开电子书。',
  openFailed: '电子书打开失败',
  sourceMissing: '原始电子书文件不存在，请重新选择本地文件或重新导入。',
  relinkSource: '选择本地文件',
  relinkSuccess: '已重新关联本地电子书文件',
  relinkFailed: '无法使用所选文件，请选择有效的电子书文件',
  selectionLocateFailed: '无法定位这段选区，请缩短或重新选择',
  sectionUnreadable: '无法从电子书文件中读取这一章，翻页可继续阅读。',
  chapterLabel: '第 {{chapter}} 章',
}
