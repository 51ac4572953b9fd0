-- Finds one or two characters in what the library's search holds, by the trigrams that begin with them.

create virtual table library_catalog_trigrams using fts5vocab(library_catalog_fts, instance);
