export const readerControls = {
  previousPage: '上一页',
  nextPage: '下一页',
  jumpEbookProgress: '跳转到阅读进度',
  jumpPdfPage: '跳转到 PDF 页面',
  pdfZoom: 'PDF 缩放',
  pdfFitWidth: '适合宽度',
  pdfFitPage: '适合页面',
  pdfActualSize: '100%',
  pdfEyeCare: '深色护眼滤镜',
  pdfEyeCareOriginal: '原色',
  pdfEyeCareDark: '深色护眼',
}
