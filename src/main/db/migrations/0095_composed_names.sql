-- Files named on a Mac have their accents as letters of their own, which no search for what people type finds.

update articles
set title = composed(title), byline = composed(byline),
  ebook_metadata = composed(ebook_metadata), pdf_metadata = composed(pdf_metadata)
where (title, byline, ebook_metadata, pdf_metadata)
  is not (composed(title), composed(byline), composed(ebook_metadata), composed(pdf_metadata));
