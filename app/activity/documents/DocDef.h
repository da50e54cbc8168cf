#pragma once
#include "app/making/documents/LibraryHeader.h"
#include "app/making/documents/PhpConverters.h"

namespace Quelt::Creator {

// What names a document that can be read: "sheet:doc_7g3k" of the library, or "pdf:12" among the person's files.
struct DocRef {
  static std::string OfSheet(std::string_view id) { return "sheet:" + std::string(id); }
  static std::string OfPdf(int id) { return "pdf:" + std::to_string(id); }
  static bool IsSheet(std::string_view reference) { return reference.starts_with("sheet:"); }
  static bool IsPdf(std::string_view reference) { return reference.starts_with("pdf:"); }
  static const char* KindKey(bool isPdf) { return isPdf ? "docs.kind.pdf" : "docs.kind.sheet"; }
  static std::string SheetId(std::string_view reference);  // empty: it is none
  static int PdfId(std::string_view reference);            // 0: it is none
  // By which the library knows it. Sheets have their own id there, PDFs their number behind a prefix.
  static constexpr std::string_view PdfItem = "pdf_";
  static std::string LibraryId(std::string_view reference);
};

// A piece of a sheet: a heading, a text, a table. Its sort says which of the fields count.
struct SheetBlock {
  static constexpr const char *Heading = "heading", *Text = "text", *Picture = "picture", *Table = "table",
                              *Steps = "steps", *Callout = "callout", *ItemProps = "itemProps",
                              *PageBreak = "pagebreak";
  static constexpr std::array<std::string_view, 8> Types{Heading, Text,    Picture,   Table,
                                                         Steps,   Callout, ItemProps, PageBreak};
  std::optional<std::string> id;  // "b3"
  std::string t = "text";
  LocText text;
  std::optional<std::string> picture;  // a link
  LocText pictureFor;                  // others in its place, by language
  LocText caption;
  std::string tone = "info";  // of a callout; or "warning", "tip"
  std::vector<std::vector<LocText>> rows;
  bool header = true;               // the first row is one
  std::vector<LocText> items;       // steps
  std::optional<std::string> item;  // whose properties are shown
  std::vector<std::string> show;    // which of them; none: all
  bool countsAsRead = true;
  std::optional<std::string> clue;  // what reading it gives
  FIELDS(id, t, text, picture, pictureFor, caption, tone, rows, header, items, item, show, Named("read", countsAsRead),
         clue)

  std::optional<std::string> PictureIn(std::string_view language) const;
  bool operator==(const SheetBlock&) const = default;
};

struct DocChapter {
  LocText name;
  std::vector<std::string> docs;  // references
  FIELDS(name, docs)
};

// A document that a creator wrote: a sheet, or a knowledge base, which gathers documents in chapters.
struct DocDef final : ILibraryDoc {
  static constexpr const char *Kind = "documents", *Sheet = "sheet", *Knowledge = "knowledge";
  static constexpr const char *Portrait = "portrait", *Landscape = "landscape";
  int v = 1;
  std::string kind = Sheet;
  LocText title;
  std::optional<std::string> sheetTemplate;
  std::string page = Portrait;
  std::vector<std::string> keywords;
  std::vector<SheetBlock> blocks;
  std::vector<std::string> languages{"en", "fr"};
  std::vector<DocChapter> chapters;
  std::string search = "all";  // or "titles": the texts of its documents aren't searched
  std::optional<std::string> audio, audioName;
  FIELDS(v, id, version, kind, title, Named("template", sheetTemplate), page, keywords, blocks, languages, chapters,
         search, audio, audioName)

  bool IsKnowledge() const { return kind == Knowledge; }
  std::string Name() const;  // never empty
  std::string Ref() const { return DocRef::OfSheet(id); }
  std::string NewBlockId() const;
  size_t References() const;  // in all chapters
};

// Which knowledge bases the players of a scene may consult, and from when on they can read a document.
struct SceneDocsBlock {
  static constexpr const char *Block = "docs", *ClueRule = "clue:", *TaskRule = "task:";
  std::vector<std::string> kbs;  // ids
  ByName<std::string> reveal;    // by reference; without a rule it can always be read
  bool keepReading = false;      // when one leaves the room
  FIELDS(kbs, Via<PhpMapConverter<std::string>>(reveal), keepReading)
};

// A board in the space that shows a document.
struct DocBoardBlock {
  static constexpr const char *Block = "docboard", *OnlyMe = "me", *Everyone = "room";
  static constexpr const char *TurnAll = "all", *TurnEditors = "editors";
  std::optional<std::string> doc;   // a reference
  int page = 1;                     // the first that is shown
  std::string pagesFor = Everyone;  // or everybody turns pages for themselves
  std::string turners = TurnAll;
  bool reader = true;               // a click opens the document; else it turns the page
  bool kit = true;                  // and gives it to whoever clicks
  std::optional<std::string> face;  // of the thing that shows it; none: the front
  FIELDS(doc, page, pagesFor, turners, reader, kit, face)
};

}  // namespace Quelt::Creator
