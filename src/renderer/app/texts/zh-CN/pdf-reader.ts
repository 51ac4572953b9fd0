export const pdfReader = {
  readFailed: 'PDF 读取失败',
  sourceMissing: '原始 PDF 文件不存在，请重新选择本地文件或重新导入。',
  relinkSource: '选择本地文件',
  relinkSuccess: '已重新关联本地 PDF 文件',
  relinkFailed: '无法使用所选文件，请选择有效的 PDF 文件',
  initializing: '正在初始化 PDFium',
  embedLoadFailed: 'EmbedPDF 无法加载这份文档，请返回阅读库后重新打开',
  loadingEmbedDocument: '正在用 EmbedPDF 加载文档',
  restoringPage: '正在回到第 {{page}} 页',
  crossPageSelectionUnsupported: '暂不支持跨页划线，请选择单页文本',
  pageLabel: '第 {{page}} 页',
  pageRange: '第 {{start}}-{{end}} 页',
}
