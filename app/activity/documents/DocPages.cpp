#include "app/activity/documents/DocPages.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/activity/documents/QueltDocs.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

constexpr size_t Before = 45, After = 60, Longest = 108;

PerRun<std::map<std::string, Task<DocPages::View>>> cache;  // by reference and language

Task<QueltPdfLibrary::PageList> PagesOf(int id) {
  auto done = std::make_shared<TaskSource<QueltPdfLibrary::PageList>>();
  QueltPdfLibrary::Pages(id, [done](const QueltPdfLibrary::PageList& pages) { done->Complete(pages); });
  co_return co_await done->task();
}

Task<DocPages::View> LoadPdf(std::string reference, std::string language) {
  const int id = DocRef::PdfId(reference);
  auto view = std::make_shared<DocView>();
  view->pdfPages = co_await PagesOf(id);
  if (view->pdfPages.empty()) co_return nullptr;
  const std::vector<std::string> texts = co_await QueltDocs::PdfText(id);
  QueltDocs::NamePdf(id, QueltPdfLibrary::TitleOf(id));
  view->reference = std::move(reference);
  view->title = QueltDocs::PdfName(id);
  for (int page = 1; page <= view->PageCount(); ++page) {
    DocSection section{.id = "p" + std::to_string(page),
                       .title = QueltLoc::GetIn(language, "docs.reader.pageN", {static_cast<int64_t>(page)}),
                       .page = page};
    if (static_cast<size_t>(page) <= texts.size()) section.text = texts[static_cast<size_t>(page - 1)];
    section.words = DocPages::CountWords(section.text);
    view->sections.push_back(std::move(section));
  }
  co_return view;
}

}  // namespace

Task<DocPages::View> DocPages::Load(std::string reference, std::string language) {
  if (!DocRef::IsPdf(reference)) co_return nullptr;
  Task<View>& known = (*cache)[reference + "|" + language];
  if (!known || known.Failed() || (known.Done() && !known.Result())) known = LoadPdf(reference, language);
  const Task<View> coming = known;
  co_return co_await coming;
}

void DocPages::Drop(std::string_view reference) {
  const std::string beginning = std::string(reference) + "|";
  std::erase_if(*cache, [&](const auto& one) { return one.first.starts_with(beginning); });
}

int DocPages::CountWords(std::string_view text) {
  int words = 0;
  bool inWord = false;
  for (char32_t c : Text::Characters(text)) {
    const bool space = Text::IsSpace(c);
    words += !space && !inWord;
    inWord = !space;
  }
  return words;
}

int DocView::Percent(const std::vector<std::string>& read) const {
  if (sections.empty()) return 100;
  const auto known = std::ranges::count_if(
      sections, [&](const DocSection& one) { return std::ranges::find(read, one.id) != read.end(); });
  return Numbers::RoundToInt(100.0 * static_cast<double>(known) / static_cast<double>(sections.size()));
}

std::string DocSection::Snippet(std::string_view needle) const {
  std::string line;
  for (char32_t c : Text::Characters(text)) {
    if (!Text::IsSpace(c))
      Text::Add(line, c);
    else if (!line.ends_with(' '))
      line += ' ';
  }
  // Cases are folded one character for one, so that places stay.
  const std::u16string all = Text::ToUtf16(Text::Lower(line)), wanted = Text::ToUtf16(Text::Lower(needle));
  const size_t at = all.find(wanted);
  if (at == std::u16string::npos || wanted.empty())
    return all.size() <= Longest + 2 ? line : Text::Cut(line, Longest) + "...";
  const size_t from = at > Before ? at - Before : 0, to = std::min(all.size(), at + wanted.size() + After);
  return (from ? "..." : "") + Text::Part(line, from, to - from) + (to < all.size() ? "..." : "");
}

}  // namespace Quelt::Creator
