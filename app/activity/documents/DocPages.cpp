/*
 * Turns references into finished DocViews and keeps them in one cache, so that all who ask for the
 * same document share one load. Load picks the PDF or the sheet path and stores the task itself,
 * not just its result. Boot connects changes of sheets and items to Drop, which removes the cached
 * views and then raises Dropped; until Boot has run, such changes leave the cache as it is. The
 * DocView and DocSection methods at the end only compute answers from a view that is already laid
 * out.
 */
#include "app/activity/documents/DocPages.h"

#include "app/activity/documents/QueltDocs.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "base/words/SearchText.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

using View = DocPages::View;

// The reference is kept beside the key because one document can have several entries, and Drop has
// to find them all.
struct Kept {
  std::string reference;
  Task<View> view;
};
PerRun<std::map<std::string, Kept>> cache;  // by reference, language and depth

// Makes a task of a callback. The source is shared with the callback, so it lasts until the pages
// arrive.
Task<QueltPdfLibrary::PageList> PagesOf(int id) {
  auto done = std::make_shared<TaskSource<QueltPdfLibrary::PageList>>();
  QueltPdfLibrary::Pages(id, [done](const QueltPdfLibrary::PageList& pages) { done->Complete(pages); });
  co_return co_await done->task();
}

// The strings are taken by value because the coroutine goes on after its caller's arguments may be
// gone. No pages means no view, which Load treats as a reason to ask again.
Task<View> LoadPdf(std::string reference, std::string language, bool words) {
  const int id = DocRef::PdfId(reference);
  auto view = std::make_shared<DocView>();
  view->isPdf = true;
  view->pdfPages = co_await PagesOf(id);
  if (view->pdfPages.empty()) co_return nullptr;
  std::vector<std::string> texts;
  // Without this step every section has an empty text and key and 0 words, so the view can be
  // shown but not searched.
  if (words) texts = co_await QueltDocs::PdfText(id);
  QueltDocs::NamePdf(id, QueltPdfLibrary::TitleOf(id));
  view->reference = std::move(reference);
  view->language = language;
  view->title = QueltDocs::PdfName(id);
  for (int page = 1; page <= view->PageCount(); ++page) {
    DocSection section{.id = "p" + std::to_string(page),
                       .title = QueltLoc::GetIn(language, "docs.reader.pageN", {static_cast<int64_t>(page)}),
                       .page = page,
                       .bottom = 1};
    // There may be fewer texts than pages; the remaining pages still get their section, only
    // without words.
    if (static_cast<size_t>(page) <= texts.size()) section.text = texts[static_cast<size_t>(page - 1)];
    section.words = DocPages::CountWords(section.text);
    section.key = SearchText::Key(section.text);
    view->sections.push_back(std::move(section));
  }
  co_return view;
}

Task<View> LoadSheet(std::string reference, std::string language) {
  const QueltDocs::Store::Typed sheet = co_await QueltDocs::Library().Resolve(DocRef::SheetId(reference));
  if (!sheet || sheet->IsKnowledge()) co_return nullptr;
  // Readers may never have met the items that the sheet describes, so these are read first.
  for (const SheetBlock& block : sheet->blocks) {
    if (block.t == SheetBlock::ItemProps && block.item) co_await QueltItems::Resolve(*block.item);
  }
  co_return DocPages::Layout(*sheet, language);
}

// References are gathered first, since Drop erases from the map that this loop walks. The set also
// makes sure that a sheet cached in two languages is dropped once. PDFs and loads that are still
// under way are passed over.
void DropIf(const std::function<bool(const DocView&)>& stale) {
  std::set<std::string> gone;
  for (const auto& [key, kept] : *cache) {
    const View view = kept.view && kept.view.Done() && !kept.view.Failed() ? kept.view.Result() : nullptr;
    if (view && view->sheet && stale(*view)) gone.insert(kept.reference);
  }
  for (const std::string& reference : gone) DocPages::Drop(reference);
}

}  // namespace

Task<View> DocPages::Load(std::string reference, std::string language, Depth depth) {
  if (reference.empty()) co_return nullptr;
  const bool isPdf = DocRef::IsPdf(reference), words = depth == Words && isPdf;
  // Depth matters for PDFs only: a sheet has one entry per language, while a PDF can have "ref|en"
  // and "ref|en|words" side by side.
  const std::string key = reference + "|" + language + (words ? "|words" : "");
  const auto known = cache->find(key);
  // The task is copied out of the map, as entries may go while it is awaited. One that is still
  // running is joined, not started twice.
  Task<View> coming = known == cache->end() ? Task<View>() : known->second.view;
  // A file that couldn't be had is asked for again.
  if (!coming || coming.Failed() || (coming.Done() && !coming.Result())) {
    coming = isPdf ? LoadPdf(reference, language, words) : LoadSheet(reference, language);
    (*cache)[key] = {reference, coming};  // loading it may have dropped others
  }
  co_return co_await coming;
}

void DocPages::Drop(const std::string& reference) {
  // Entries go before the event is raised, so a listener that loads again gets a new view. If
  // nothing was cached, nobody is told. Views already handed out live on with their holders.
  if (std::erase_if(*cache, [&](const auto& one) { return one.second.reference == reference; })) (*Dropped)(reference);
}

void DocPages::Boot() {
  QueltDocs::Store& library = QueltDocs::Library();
  library.Changed.Listen(&library, [](const std::string& id) { Drop(DocRef::OfSheet(id)); });
  library.MineChanged.Listen(&library, [] {
    DropIf([](const DocView& view) {
      // A cached sheet that isn't found among one's own stays; one that is found goes only if its
      // version differs from the one laid out.
      const QueltDocs::Store::Typed mine = QueltDocs::Library().FindMine(view.sheet->id);
      return mine && mine->version != view.version;
    });
  });
  QueltItems::TypeChanged->Listen(&library, [](const std::string& item) {
    DropIf([&](const DocView& view) {
      return std::ranges::any_of(view.sheet->blocks, [&](const SheetBlock& block) {
        return block.t == SheetBlock::ItemProps && block.item == item;
      });
    });
  });
}

// ---- what one asks of a document

float DocView::PageHeight(int page) const {
  const bool known = page >= 1 && page <= static_cast<int>(pageHeights.size());
  // Pages outside the list get the standard height: about 905 upright (640 * 1.414) and about 453
  // in landscape.
  return known ? pageHeights[static_cast<size_t>(page - 1)] : DocPages::PageHeight(landscape);
}

int DocView::PageOf(std::string_view block) const {
  for (size_t page = 0; page < sheetPages.size(); ++page) {
    for (const SheetBlock* one : sheetPages[page]) {
      if (one->id == block) return static_cast<int>(page) + 1;
    }
  }
  return 0;
}

int DocView::Percent(const std::vector<std::string>& read) const {
  // Also keeps the division below from having a zero divisor.
  if (sections.empty()) return 100;
  // The set holds views into the strings of `read`, which outlive it. Ids given twice or unknown
  // here don't count: of p1, p2 and p3, a list of p1, p1 and x gives 33.
  const std::set<std::string_view> known(read.begin(), read.end());
  const auto count = std::ranges::count_if(sections, [&](const DocSection& one) { return known.contains(one.id); });
  return Numbers::RoundToInt(100.0 * static_cast<double>(count) / static_cast<double>(sections.size()));
}

std::string DocSection::Snippet(std::string_view needle) const {
  constexpr size_t Before = 45, After = 60, Longest = 108;
  const std::string line = SearchText::Plain(text);
  // Cases are folded one character for one, so that places stay.
  const std::u16string all = Text::ToUtf16(Text::Lower(line)), wanted = Text::ToUtf16(SearchText::Key(needle));
  const size_t at = all.find(wanted);
  // A line of up to 110 units is returned whole, because cutting it to 108 and adding three dots
  // would save nothing.
  if (at == std::u16string::npos || wanted.empty())
    return all.size() <= Longest + 2 ? line : Text::Cut(line, Longest) + "...";
  // With 5 units found at 100 in a line of 300, this takes 55 to 165 and puts dots at both ends.
  const size_t from = at > Before ? at - Before : 0, to = std::min(all.size(), at + wanted.size() + After);
  return (from ? "..." : "") + Text::Part(line, from, to - from) + (to < all.size() ? "..." : "");
}

}  // namespace Quelt::Creator
