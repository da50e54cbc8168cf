/*
 * Keeps the lists from which creators choose documents, knowledge bases and sections. They answer
 * at once with what is known; where something is lacking, a coroutine fetches it and reports the
 * list as changed, so that it can be asked again. PDFs are kept per person, and sections by
 * reference in the current language. Boot ties both to the events that make them outdated.
 */
#include "app/activity/documents/studio/DocChoices.h"

#include "app/activity/documents/DocPages.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/backend/session/PersonMemory.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/making/documents/QueltOrganizer.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

struct Known {
  bool asking = false, stale = false;  // stale: a PDF came or went while the list was on its way
  std::optional<std::vector<QueltDocs::Pdf>> pdfs;
};
PerPerson<Known> known;
PerRun<std::map<std::string, DocPages::View>> views;  // none: its pages are on their way

// A list that couldn't be had is asked for again by the next who chooses.
Task<> Ask() {
  const int visit = PersonMemory::Visit();
  // Leaves when the list is there or another call is already fetching it; otherwise this call
  // becomes the one that does.
  if (known->pdfs || std::exchange(known->asking, true)) co_return;
  co_await QueltDocs::Library().LoadMine();
  // After a wait the visit may be another one, and then this answer must not be written into its
  // state.
  if (visit != PersonMemory::Visit()) co_return;
  std::optional<std::vector<QueltDocs::Pdf>> pdfs;
  // A change during the request sets stale, so the list is fetched again until one arrives with no
  // change in between.
  do {
    known->stale = false;
    pdfs = co_await QueltDocs::Pdfs();
    if (visit != PersonMemory::Visit()) co_return;
  } while (known->stale);
  known->asking = false;
  known->pdfs = std::move(pdfs);
  if (!known->pdfs) co_return;
  ++*CreatorLists::documentsRead;  // tasks and rules for points name them
  DynamicDropdownRegistry::Changed("creator.docs");
}

std::vector<NamedRecord> Documents(bool bases) {
  std::vector<NamedRecord> here;
  for (const DocDef& document : QueltDocs::Library().Here()) {
    // Bases are chosen by their bare id, sheets by their reference.
    if (document.IsKnowledge() == bases) here.push_back({bases ? document.id : document.Ref(), document.Name()});
  }
  return RecordLists::Sorted(std::move(here));
}

Task<> ReadSections(std::string reference) {
  const std::string language = UI::QueltLoc::Language();
  DocPages::View view;
  try {
    view = co_await DocPages::Load(reference, language);
  } catch (const std::exception& error) {
    Log::Warning("[Docs] " + reference + " could not be read: " + error.what());
  }
  if (language != UI::QueltLoc::Language()) co_return;  // whoever looks now has it read anew
  // Taking the empty entry away lets the next call of Sections try again, also after an error.
  if (!view) co_return (void) views->erase(reference);
  (*views)[reference] = view;
  DynamicDropdownRegistry::Changed("creator.doc_sections");
}

}  // namespace

std::vector<NamedRecord> DocChoices::All() {
  Ask().Forget();
  std::vector<NamedRecord> all = Documents(false);
  if (known->pdfs) {
    for (const QueltDocs::Pdf& pdf : *known->pdfs) all.push_back({DocRef::OfPdf(pdf.id), pdf.title});
  }
  for (const QueltDocBoard* board : QueltDocBoard::Present()) {
    const std::string reference = board->block().doc.value_or("");
    // Adds what boards show beyond the creator's own documents, without listing one twice.
    if (!reference.empty() && !std::ranges::count(all, reference, &NamedRecord::id))
      all.push_back({reference, QueltDocs::NameOf(reference)});
  }
  return all;
}

bool DocChoices::BelongsHere(const std::string& reference) {
  return QueltOrganizer::BelongsHere(DocDef::Kind, DocRef::LibraryId(reference)) ||
         std::ranges::any_of(QueltDocBoard::Present(),
                             [&](const QueltDocBoard* board) { return board->block().doc == reference; });
}

std::vector<NamedRecord> DocChoices::Bases() {
  Ask().Forget();
  return Documents(true);
}

std::vector<NamedRecord> DocChoices::Sections(const std::string& reference) {
  std::vector<NamedRecord> sections;
  if (reference.empty()) return sections;
  const auto [view, fresh] = views->try_emplace(reference);
  // The empty entry is put in before the reading starts, so later calls find it and don't ask a
  // second time.
  if (fresh) ReadSections(reference).Forget();
  if (!view->second) return sections;
  for (const DocSection& section : view->second->sections) sections.push_back({section.id, section.title});
  return sections;
}

void DocChoices::Boot() {
  QueltDocs::Library().MineChanged.Listen(Action<>([] {
    DynamicDropdownRegistry::Changed("creator.docs");
    DynamicDropdownRegistry::Changed("creator.doc_kbs");
  }));
  QueltDocs::PdfsChanged->Listen(Action<>([] {
    known->stale = true;
    // Without a list there is nothing to renew: a request under way sees stale, and otherwise the
    // next who chooses asks.
    if (std::exchange(known->pdfs, std::nullopt)) Ask().Forget();
  }));
  UI::QueltLoc::Changed().Listen(Action<>([] {
    views->clear();
    DynamicDropdownRegistry::Changed("creator.doc_sections");
  }));
  DocPages::Dropped->Listen(Action<const std::string&>([](const std::string& reference) { views->erase(reference); }));
  QueltDocBoard::Changed->Listen(Action<>([] {
    DynamicDropdownRegistry::Changed("creator.docs");
    DynamicDropdownRegistry::Changed("creator.doc_boards");
  }));
}

}  // namespace Quelt::Creator
