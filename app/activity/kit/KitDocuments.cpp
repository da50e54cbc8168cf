/*
 * Lists the documents a player may read, with filters and a search, and announces those whose
 * reveal rule is newly met. Refresh picks Browse or Search by the length of the search text; both
 * wait on the library and then fill the same results box, and the counter fills_ lets the latest
 * win. OnFrame compares the text from Said with that of the last build and refreshes when they
 * differ. The player's choices live per person in looking and what has been met per room in
 * watched, both outside the component, so Watch needs no open page.
 */
#include "app/activity/kit/KitDocuments.h"

#include <set>

#include "app/activity/documents/DocCards.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/documents/RevealRules.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/kit/KitParts.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/roles/RoleRows.h"
#include "app/backend/session/PersonMemory.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/panels/ChipLines.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/documents/LazyGrid.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/CreatorLinks.h"
#include "base/PerRoom.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

constexpr const char *All = "all", *ToRead = "toread", *ReadOnes = "read";
// One character still shows the shelves; two start a search. MostHits limits the cards drawn, not
// the number reported.
constexpr size_t ShortestSearch = 2, MostHits = 20;
constexpr float Gap = 12;

// What the player has chosen in the page, and what became readable while they were here.
struct Looking {
  std::string search, show = All, chapter;
  std::set<std::string> fresh;
};
PerPerson<Looking> looking;

struct Watched {
  bool first = true;  // what can be read on arriving is no news
  // References whose rule has been met once. Nothing is taken out again, so a rule that flips back
  // and forth brings one notice.
  std::set<std::string> met;
  double next = 0;
};
PerRoom<Watched> watched;

// The limit lies above 99: a document at 99 still counts as unread, one at 100 as read.
bool IsRead(const std::string& reference) { return QueltDocs::ReadShare(reference) > 99; }
// With a filter on, both sides must agree: for ToRead the right one is false, so a document at 40
// passes and one at 100 doesn't.
bool Passes(const std::string& reference) {
  return looking->show == All || IsRead(reference) == (looking->show == ReadOnes);
}
// The mark goes once anything of the document has been read, though the reference stays in fresh.
bool IsFresh(const std::string& reference) {
  return looking->fresh.contains(reference) && QueltDocs::ReadShare(reference) == 0;
}

}  // namespace

// Scene bases come first, then those of the role that the scene doesn't name already. An id in
// both would otherwise give two shelves with the same documents.
std::vector<std::string> KitDocuments::Bases() {
  std::vector<std::string> bases = QueltDocs::SceneKnowledge();
  if (const RoleDef* role = QueltPlayers::RoleDefOf()) {
    for (const std::string& id : role->can.docs) {
      if (!std::ranges::count(bases, id)) bases.push_back(id);
    }
  }
  return bases;
}

bool KitDocuments::Any() { return !Bases().empty() || !QueltDocs::Given().empty(); }

// ---- the page

void KitDocuments::Show(Node& page) { page.Add<KitDocuments>(); }

void KitDocuments::OnCreate() {
  TextField& search = CreatorUI::Field(node(), "docs.kit.search", looking->search,
                                       {this,
                                        [this](const std::string& typed) {
                                          looking->search = Text::Trim(typed);
                                          Refresh();
                                        }},
                                       -1, false, 44);
  CreatorUI::FieldBoxOf(search).name = "Search";
  ShowItSearches(search);
  search_ = search;
  CreatorUI::OfferSearch(search, 0);  // until it is known how much there is
  const CreatorUI::List list = CreatorUI::Scroll(node(), "Docs");
  Factory::Size(list.view, -1, -1, 1, 1);
  list.content.node().Get<ColumnLayout>()->SetSpacing(10).SetPadding({0, 0, 4, 12});
  view_ = list.view;
  results_ = list.content;
  Refresh();
}

// Everything that the page says. It depends on the notebook, on tasks, and on documents given and read: the page is
// built anew when this text is different.
std::string KitDocuments::Said() const {
  std::string said = QueltLoc::Language() + Text::Join(Bases(), ",");
  for (const std::string& reference : QueltDocs::Given()) said += "|" + reference;
  for (const std::string& reference : watched->met) said += "/" + reference;
  if (Text::Length(looking->search) >= ShortestSearch) return said;  // what was found doesn't say how much one has read
  for (const auto& [reference, reading] : QueltDocs::ReadHere())
    said += "+" + reference + " " + std::to_string(reading.percent);
  return said;
}

void KitDocuments::OnFrame() {
  constexpr double Every = 0.5;                                      // seconds
  // While the reader is open nextLook_ isn't moved, so the page catches up on reading progress
  // soon after it closes.
  if (Clock::RealTime() < nextLook_ || DocReader::IsOpen()) return;  // that covers it
  nextLook_ = Clock::RealTime() + Every;
  if (Said() != said_) return Refresh();
  if (again_ > 0 && Clock::RealTime() >= again_) TryAgain().Forget();
}

void KitDocuments::Refresh() {
  // Taken before the build starts: what changes while Read waits makes Said differ from it, and
  // OnFrame builds again.
  said_ = Said();
  again_ = 0;
  (Text::Length(looking->search) < ShortestSearch ? Browse() : Search()).Forget();
}

Task<KitDocuments::Found> KitDocuments::Read() {
  Found found;
  std::vector<Shelf>& shelves = found.shelves;
  // This shelf has no name, which is how Cards knows it. Its documents get the label for given
  // ones as their chapter, so Filters can offer them as a chapter of their own.
  if (const std::vector<std::string> given = QueltDocs::Given(); !given.empty()) {
    Shelf& shelf = shelves.emplace_back();
    for (const std::string& reference : given) shelf.documents.push_back({reference, QueltLoc::Get("docs.kit.given")});
  }
  for (const std::string& id : Bases()) {
    const QueltDocs::Store::Typed base = co_await QueltDocs::Library().Resolve(id);
    if (!base) {
      // A base that the library reports as gone doesn't count as missing, or the page would retry
      // without end. One that merely couldn't be had sets whole to false, and it stays false for
      // the remaining bases.
      found.whole = found.whole && QueltDocs::Library().IsGone(id);
      continue;
    }
    Shelf shelf{base->Name(), {}};
    for (const DocChapter& chapter : base->chapters) {
      for (const std::string& reference : chapter.docs) {
        if (RevealRules::Allows(reference)) shelf.documents.push_back({reference, chapter.name.Get()});
      }
    }
    if (!shelf.documents.empty()) shelves.push_back(std::move(shelf));
  }
  for (const Shelf& shelf : shelves) {
    for (const Listed& one : shelf.documents) {
      // Counting loads sheets, so it ends once IsLong is satisfied; texts is then a lower bound,
      // not a total.
      if (!CreatorUI::IsLong(found.texts)) found.texts += co_await TextsIn(one.reference);
    }
  }
  co_return found;
}

// A few sheets may hold much to read, and a PDF does.
Task<size_t> KitDocuments::TextsIn(std::string reference) {
  constexpr size_t Many = 100;
  const std::string sheet = DocRef::SheetId(reference);
  if (sheet.empty()) co_return Many;
  const QueltDocs::Store::Typed found = co_await QueltDocs::Library().Resolve(sheet);
  if (!found) co_return 0;
  co_return static_cast<size_t>(
      std::ranges::count_if(found->blocks, [](const SheetBlock& block) { return block.t != SheetBlock::Heading; }));
}

// While the line is down. What is there stays as it is until there is more.
Task<> KitDocuments::TryAgain() {
  // fills_ is read but not raised: a Browse or Search that begins meanwhile raises it, and this
  // attempt then gives way.
  const int fill = fills_;
  // Zero while reading, or OnFrame would start another attempt at its next look.
  again_ = 0;
  const Found found = co_await Read();
  if (Ended() || fill != fills_) co_return;
  // What was read here isn't drawn: a complete answer leads to Refresh, which reads again, and an
  // incomplete one to another attempt 5 seconds later.
  found.whole ? Refresh() : AskLater();
}

void KitDocuments::AskLater() {
  constexpr double Later = 5;  // seconds
  again_ = Clock::RealTime() + Later;
}

Task<> KitDocuments::Browse() {
  // A build takes the next number. If a newer one started during the wait, fill and fills_ differ,
  // say 3 and 4, and the older one leaves results_ alone.
  const int fill = ++fills_;
  Found found = co_await Read();
  if (Ended() || fill != fills_ || !results_) co_return;
  std::vector<Shelf>& shelves = found.shelves;
  if (!found.whole) AskLater();
  // Taken before Clear, which empties the content it refers to, and put back once the new cards
  // are laid out.
  const Vector2 place = view_->Overflow().y > 0 ? view_->position() : Vector2{0, 1};  // else it begins at its end
  CreatorUI::OfferSearch(*search_, found.texts);
  CreatorUI::Clear(*results_);
  if (shelves.empty() && !found.whole) {
    CreatorUI::EmptyState(*results_, "cloud_off", "docs.kit.none", "list.offline.line", 240);
    co_return;
  }
  if (shelves.empty()) {
    const char* key = Bases().empty() ? "docs.kit.empty" : "docs.kit.none";
    CreatorUI::EmptyState(*results_, "description", key, std::string(key) + ".line", 240);
    co_return;
  }
  // Has to come before the loop below erases: the chips also count documents that are filtered
  // out, and a chosen chapter that no longer exists is cleared here.
  Filters(shelves);
  bool any = false;
  for (Shelf& shelf : shelves) {
    std::erase_if(shelf.documents, [](const Listed& one) {
      return !Passes(one.reference) || (!looking->chapter.empty() && one.chapter != looking->chapter);
    });
    if (shelf.documents.empty()) continue;
    any = true;
    Cards(shelf);
  }
  if (!any) CreatorUI::EmptyState(*results_, "filter", "docs.kit.filterEmpty", "docs.kit.filterEmpty.line", 200);
  Layout::Rebuild(*results_);
  view_->SetPosition(place);
}

void KitDocuments::Cards(const Shelf& shelf) {
  const bool given = shelf.name.empty();
  DocCards::Heading(*results_, given ? QueltLoc::Get("docs.kit.given") : shelf.name,
                    static_cast<int>(shelf.documents.size()), given ? "description" : "auto_stories");
  LazyGrid::Build(*results_, "Cards", *view_, DocCards::Cell(), Gap, shelf.documents.size(),
                  [documents = shelf.documents, given](Node& place, size_t item) -> Box& {
                    const Listed& one = documents[item];
                    return DocCards::Card(place, one.reference, IsFresh(one.reference), given ? "" : one.chapter);
                  });
}

void KitDocuments::Filters(const std::vector<Shelf>& shelves) {
  std::vector<Listed> all;
  std::vector<std::string> chapters;
  for (const Shelf& shelf : shelves) {
    for (const Listed& one : shelf.documents) {
      all.push_back(one);
      if (!one.chapter.empty() && !std::ranges::count(chapters, one.chapter)) chapters.push_back(one.chapter);
    }
  }
  // The kept choice may name a chapter that has no readable documents now; without this the filter
  // would hide everything.
  if (!std::ranges::count(chapters, looking->chapter)) looking->chapter.clear();
  const auto inChapter = [&](const Listed& one) { return looking->chapter.empty() || one.chapter == looking->chapter; };
  // A short list needs no chips, but an active filter keeps them, as they are the way back to the
  // full list.
  if (!CreatorUI::IsLong(all.size()) && looking->show == All && looking->chapter.empty()) return;
  // With 12 documents in the chosen chapter, 5 of them read, the chips say 12, 7 and 5. The
  // chapter chips below count the other way round, by the read filter that is on.
  const auto total = std::ranges::count_if(all, inChapter);
  const auto read =
      std::ranges::count_if(all, [&](const Listed& one) { return inChapter(one) && IsRead(one.reference); });

  ChipLines chips(CreatorUI::Column(*results_, "Filters", 6), DeviceManager::IsMobile() ? 1120 : 1000,
                  ChipLines::Use::Filtering);
  const auto add = [&](const std::string& id, const char* key, const QueltLoc::Arguments& arguments,
                       std::string Looking::* field, const std::string& value) {
    // field says which choice the chip sets, show or chapter. It and value are copied into the
    // callback, which runs after this function has returned.
    chips.Add(id, QueltLoc::Get(key, arguments), *looking.*field == value, {this, [this, field, value] {
                                                                              *looking.*field = value;
                                                                              Refresh();
                                                                            }});
  };
  add(All, "docs.kit.show.all", {total}, &Looking::show, All);
  add(ToRead, "docs.kit.show.toRead", {total - read}, &Looking::show, ToRead);
  add(ReadOnes, "docs.kit.show.read", {read}, &Looking::show, ReadOnes);
  if (chapters.size() < 2) return;
  chips.NextLine();
  add("everyChapter", "docs.kit.show.everyChapter", {}, &Looking::chapter, "");
  for (const std::string& chapter : chapters) {
    const auto count =
        std::ranges::count_if(all, [&](const Listed& one) { return one.chapter == chapter && Passes(one.reference); });
    add("Chapter_" + chapter, "docs.kit.show.chapter", {chapter, count}, &Looking::chapter, chapter);
  }
}

Task<> KitDocuments::Search() {
  const int fill = ++fills_;
  // A copy, since looking->search may change during the wait and the hits are shown for the words
  // that found them.
  const std::string typed = looking->search;
  CreatorUI::Clear(*results_);
  CreatorUI::Hint(*results_, "docs.kit.searching");
  view_->SetPosition({0, 1});
  std::vector<QueltDocs::Hit> hits = co_await QueltDocs::Search(typed, Bases(), QueltDocs::Given());
  if (Ended() || fill != fills_ || !results_) co_return;
  // Before counting, so that the number doesn't include hits the player may not see.
  std::erase_if(hits, [](const QueltDocs::Hit& hit) { return !RevealRules::Allows(hit.reference); });
  CreatorUI::Clear(*results_);
  if (hits.empty()) {
    CreatorUI::EmptyState(*results_, "search", "docs.kit.noHits", "docs.kit.noHits.line", 220);
    co_return;
  }
  const auto count = static_cast<int>(hits.size());
  CreatorUI::Words(*results_, QueltLoc::Plural("docs.kit.hits", count, {count}), TextRole::Caption,
                   ColorRole::TextSecondary);
  // With 35 hits the line above says 35 and 20 cards follow.
  for (size_t i = 0; i < std::min(hits.size(), MostHits); ++i) DocCards::Hit(*results_, hits[i], typed);
}

// ---- what becomes readable

void KitDocuments::Watch() {
  constexpr double Every = 1;  // seconds
  if (Clock::RealTime() < watched->next) return;
  watched->next = Clock::RealTime() + Every;
  // The notebook may hold what a document waits for.
  if (!Net::Online() || EditMode::IsOn() || (*Net::NotReady)() || !KitNotebook::IsRead()) return;
  // Taken after the checks above, so the quiet first pass is the first one that really judges the
  // rules. Otherwise what is readable on arriving would be announced once the room is ready.
  const bool first = std::exchange(watched->first, false);
  for (const SceneDocs* scene : QueltRecords::All<SceneDocs>(SceneDocsBlock::Block)) {
    for (const auto& [reference, rule] : scene->block().reveal) {
      if (watched->met.contains(reference) || !RevealRules::Met(rule)) continue;
      watched->met.insert(reference);
      if (!first) Announce(reference).Forget();
    }
  }
}

// Only if one of the bases that are open to the player lists it.
Task<> KitDocuments::Announce(std::string reference) {
  const auto lists = [&](const DocChapter& chapter) { return std::ranges::count(chapter.docs, reference) > 0; };
  bool listed = std::ranges::count(QueltDocs::Given(), reference) > 0;
  for (const std::string& id : Bases()) {
    const QueltDocs::Store::Typed base = co_await QueltDocs::Library().Resolve(id);
    listed = listed || (base && std::ranges::any_of(base->chapters, lists));
  }
  if (!listed) co_return;
  looking->fresh.insert(reference);
  const std::string name = co_await QueltDocs::NameOfAsync(reference);
  UI::PlayNotice::ShowKeyWith("docs.kit.newDoc", UI::ToastKind::Info, {name});
}

// ---- which bases a role may read

static void BuildRoleRow(Node& section, QueltPlayerSetupPanel& panel) {
  RoleRows::Things bases;
  for (const DocDef& document : QueltDocs::Library().Here()) {
    if (document.IsKnowledge()) bases.push_back({document.id, document.Name()});
  }
  CreatorUI::Label(section, "docs.role.kbs", TextRole::BodyStrong);
  if (bases.empty()) {
    return (void)CreatorLinks::Row(section, "docs.role.kbs.none", "docs.panel.library",
                                   Action<>([] { QueltLibrary::Open(DocDef::Kind); }));
  }
  CreatorLinks::ToTool(section, "docs.role.kbs.hint", "documents");
  RoleRows::Chips(section, panel, RoleRows::Sorted(std::move(bases)),
                  [](RoleDef& role) -> std::vector<std::string>& { return role.can.docs; });
}

void KitDocuments::Boot() { QueltPlayerSetupPanel::AddRoleRow(QueltPlayerSetupPanel::Tab::Can, &BuildRoleRow); }

}  // namespace Quelt::Creator
