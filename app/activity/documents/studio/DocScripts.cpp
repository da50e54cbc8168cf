// The blocks with which scripts open, give and show documents and hear what people read, and tasks that are done by
// reading.
#include "app/activity/documents/studio/DocScripts.h"

#include "app/activity/conditions/PresenceInPlay.h"
#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/documents/DocBoardTab.h"
#include "app/activity/documents/QueltDocBoard.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/SceneDocuments.h"
#include "app/activity/documents/studio/DocChoices.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/flow/PersonValues.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/space/nodes/UseWords.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;
using Options = DropdownList::Options;

namespace {

// These stand for the widest choice in the lists of sections and of knowledge bases. The triggers
// below treat an empty choice the same way.
constexpr const char *WholeDocument = "all", *AnyBase = "any";

// ---- what they do

int PageIn(float page) { return page < 1e6f ? std::max(Numbers::RoundToInt(page), 1) : 1; }

void ShowDocument(ScriptRun run, Choice document, float page, std::optional<Choice> audience) {
  if (document.empty()) return CreatorFlowBlocks::Missing("Open document", "none chosen.");
  const std::vector<RoomPlayer*> people = CreatorFlowBlocks::PlayersOf(audience, run);
  // An empty audience is caught here, since an empty list is also what Open gets when no people
  // are named. PageIn rounds the number and keeps it at 1 or above: 2.6 opens page 3 and 0 opens
  // page 1. From a million up, or when it isn't a number, the comparison fails and page 1 is taken
  // before anything is converted to int.
  if (!people.empty()) QueltDocs::Open(document, PageIn(page), people);
}

void GiveDocument(ScriptRun run, Choice document, std::optional<Choice> audience) {
  // Unlike opening, giving passes the audience on unchecked, because Give itself takes "nobody
  // named" as everybody.
  if (!document.empty()) QueltDocs::Give(document, CreatorFlowBlocks::PlayersOrAll(audience, run));
}

void CloseDocument(ScriptRun run, std::optional<Choice> audience) {
  const std::vector<RoomPlayer*> people = CreatorFlowBlocks::PlayersOf(audience, run);
  // An audience that comes out empty closes no reader, for the same reason as in ShowDocument.
  if (!people.empty()) QueltDocs::CloseReader(people);
}

void ShowPage(ScriptRun, float page, Choice document, Choice board) {
  QueltDocBoard* found = QueltDocBoard::Find(board);
  if (!found) return CreatorFlowBlocks::Missing("Show a page", "no such document board in this scene.");
  // An empty document isn't refused here as it is in ShowDocument; it goes to the board as it is.
  found->ShowFromScript(document, PageIn(page));
}

// ---- what they hear of: on the device of who reads

class DocOpened final : public FeatureTrigger {
 public:
  // The choice is taken once, when the trigger is built, and then compared with the reference of
  // what was opened.
  explicit DocOpened(BlockParameters& inputs) : document_(inputs.GetDropdown("document")) {}

 private:
  void Hook() override { Hear(*QueltDocs::Opened, &DocOpened::OnOpened); }
  void OnOpened(const std::string& document) {
    if (document == document_) Fire();
  }
  std::string document_;
};

// Hears two signals but answers to one of them: Finished when the whole document is chosen,
// SectionRead when a section is. Whole decides this in both handlers, so reading the last section
// can't fire the same trigger twice.
class DocRead final : public FeatureTrigger {
 public:
  explicit DocRead(BlockParameters& inputs)
      : document_(inputs.GetDropdown("document")), section_(inputs.GetDropdown("section")) {}

 private:
  bool Whole() const { return section_.empty() || section_ == WholeDocument; }
  void Hook() override {
    Hear(*QueltDocs::Finished, &DocRead::OnFinished);
    Hear(*QueltDocs::SectionRead, &DocRead::OnSection);
  }
  void OnFinished(const std::string& document) {
    if (Whole() && document == document_) Fire();
  }
  void OnSection(const std::string& document, const std::string& section) {
    if (!Whole() && document == document_ && section == section_) Fire();
  }
  std::string document_, section_;
};

class DocSearched final : public FeatureTrigger {
 public:
  explicit DocSearched(BlockParameters& inputs) : text_(inputs.GetString("text")), base_(inputs.GetDropdown("kb")) {}

 private:
  void Hook() override { Hear(*QueltDocs::Searched, &DocSearched::OnSearch); }
  void OnSearch(const std::string& where, const std::string& typed, int) {
    const std::string wanted = Text::Trim(text_.GetValue());
    // Empty text lets any search through. Otherwise the typed words must contain it, whatever the
    // case: " knife " is trimmed and then found in "The Knife".
    if (!wanted.empty() && !Text::ContainsIgnoringCase(typed, wanted)) return;
    const bool any = base_.empty() || base_ == AnyBase || where == "scene";
    // The place is either "scene", which suits any chosen base, or ids joined by commas. For
    // "kb1,kb2" a trigger on kb2 fires and one on kb3 doesn't; comparing whole ids keeps "kb1"
    // from matching "kb12".
    if (any || std::ranges::count(Text::Split(where, ","), base_)) Fire();
  }
  // Kept as a parameter, so its value is taken at the time of each search, while the base is fixed
  // when the trigger is built.
  StringParameter text_;
  std::string base_;
};

// ---- lists

std::vector<NamedRecord> Boards() {
  std::vector<NamedRecord> boards;
  for (const QueltDocBoard* board : QueltDocBoard::Present()) boards.push_back({board->Id(), board->Name()});
  return RecordLists::Sorted(std::move(boards));
}

std::vector<NamedRecord> BasesOrAny() {
  std::vector<NamedRecord> bases = DocChoices::Bases();
  // Put in front after Bases has sorted its records, so that it stays on top instead of falling
  // among the names.
  bases.insert(bases.begin(), {AnyBase, QueltLoc::Get("flow.docs.anyKb")});
  return bases;
}

Options SectionsOf(const std::string& document) {
  // The whole document is there even while the sections aren't known, so the list is never empty.
  Options sections{WholeDocument};
  for (const NamedRecord& section : DocChoices::Sections(document)) sections.push_back(section.id);
  return sections;
}

// "s3" is section 3 and "p12" page 12: the block knows no more of its document.
std::string SaySection(const std::string& section, const std::string&) {
  if (section.empty() || section == WholeDocument) return QueltLoc::Get("flow.docs.allOfIt");
  // The letters are a set and not a word: in "p12" the first other character is at 1, which leaves
  // "12".
  return QueltLoc::Get("flow.docs.section", {section.substr(section.find_first_not_of("sp"))});
}

// ---- tasks

class ReadCondition final : public ITaskCondition {
  std::string_view Id() const override { return "read"; }
  std::string_view Icon() const override { return "description"; }
  static TaskConditions::Options Documents() {
    TaskConditions::Options options;
    // All also starts fetching the PDFs if they are lacking, so the first list may be shorter than
    // later ones.
    for (const NamedRecord& one : DocChoices::All())
      options.push_back({.id = one.id, .words = one.name, .here = DocChoices::BelongsHere(one.id)});
    return options;
  }
  static TaskConditions::Options SectionsOf(const std::vector<NamedRecord>& all) {
    TaskConditions::Options options;
    for (const NamedRecord& one : all) options.push_back({.id = one.id, .words = one.name});
    return options;
  }
  void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const override {
    // The condition keeps the document's reference as its target and the section as extra; without
    // extra, the whole document has to be read.
    const std::string document(condition.Target());
    TaskConditions::Pick(page, {"objectives.field.document", "docs"}, Documents(), document,
                         Action<const std::string&>([&condition, changed](const std::string& chosen) {
                           condition.target = chosen;
                           // A section belongs to its document, so it can't be kept when another
                           // one is chosen.
                           condition.extra.reset();
                           changed();
                         }));
    if (document.empty()) return;
    const std::vector<NamedRecord> sections = DocChoices::Sections(document);
    // Asking for the sections has already started the reading of the pages. Until they come there
    // is nothing to pick, and FillLater calls changed when the list is reported.
    if (sections.empty()) return FillLater(page, changed);
    TaskConditions::Pick(page, "objectives.field.section", SectionsOf(sections), condition.extra.value_or(""),
                         Action<const std::string&>([&condition, changed](const std::string& chosen) {
                           // The empty choice stands for the whole document and is stored as no
                           // extra, which is what Met looks for.
                           condition.extra = chosen.empty() ? std::nullopt : std::optional(chosen);
                           changed();
                         }),
                         "objectives.field.wholeDoc");
  }
  // Its sections are known once its pages are.
  static void FillLater(Node& page, const Action<>& changed) {
    // The signal comes for other lists too, hence the check of the name. It doesn't say whose
    // sections have come, so changed may also run for those of another document.
    DynamicDropdownRegistry::OptionsChanged->Listen(&page, [changed](const std::string& list) {
      if (list == "creator.doc_sections") changed();
    });
  }
  bool Met(const TaskCondition& condition, const ObjectiveCheck&) const override {
    const std::string document(condition.Target()), section = condition.extra.value_or("");
    // A task without a document is never done. The questions below name no player and so ask about
    // whoever plays here.
    if (document.empty()) return false;
    return section.empty() ? QueltDocs::HasRead(document) : QueltDocs::HasReadSection(document, section);
  }
  // On the board itself, one only turns its pages.
  static bool IsReadAt(const QueltDocBoard& board) {
    const DocBoardBlock& block = board.block();
    // Besides being there in play, the board must either offer the reader or have its kit with
    // turning not limited to editors.
    return PresenceInPlay::Of(board.element()) == Presence::Here &&
           (block.reader || (block.kit && block.turners != DocBoardBlock::TurnEditors));
  }
  // Somebody finds it on a board or in a knowledge base, or a script hands it out.
  std::string Problem(const TaskCondition& condition) const override {
    // The commands by which a script can bring a document to players. They must match the names
    // given in RegisterDocScripts, or such scripts go unnoticed here.
    constexpr std::string_view Shows[]{"docs_open", "docs_give", "docs_show_page"};
    const std::string names[]{std::string(condition.Target())};
    if (names[0].empty()) return TaskConditions::Gone;
    const std::vector<NamedRecord> sections = DocChoices::Sections(names[0]);  // none while it isn't read
    // A section counts as gone only when the sections are known and it isn't among them. While the
    // list is empty, nothing can be said against it.
    if (!condition.Extra().empty() && !sections.empty() &&
        !std::ranges::count(sections, condition.Extra(), &NamedRecord::id))
      return TaskConditions::Gone;
    // One way to the document is enough. IsInBase also says yes while a base isn't read, so the
    // problem may show up only once the bases are there.
    const bool found =
        !TargetOf(condition).empty() || SceneDocuments::IsInBase(names[0]) || SceneBlocks::HasFor(Shows, names);
    return found ? "" : "check.task.noDocument";
  }
  Action<> Mend(const TaskCondition& condition) const override {
    if (condition.Target().empty()) return {};
    // The reference is copied into the action, which may run when the condition has changed or is
    // gone.
    return Action<>([document = std::string(condition.Target())] { DocBoardTab::PutUp(document); });
  }
  std::string TargetOf(const TaskCondition& condition) const override {
    for (const QueltDocBoard* board : QueltDocBoard::Present()) {
      // The first suitable board is taken. The check for an empty target keeps a task without a
      // document from matching a board whose document is an empty string.
      if (!condition.Target().empty() && board->block().doc == condition.Target() && IsReadAt(*board))
        return "object:" + board->Id();
    }
    return {};
  }
  std::string Summary(const TaskCondition& condition) const override {
    const std::string document(condition.Target());
    return QueltLoc::Get("objectives.sum.read", {document.empty() ? QueltLoc::Get("objectives.field.notChosen")
                                                                  : QueltDocs::NameOf(document)});
  }
  void Defaults(TaskCondition& condition) const override {
    const std::string before(condition.Target());
    TaskConditions::Choose(condition, &TaskCondition::target, Documents());
    // Choose may leave the target as it was, and then the chosen section still fits and stays.
    if (before != condition.Target()) condition.extra.reset();
  }
};

}  // namespace

void RegisterDocScripts() {
  // DocChoices reports changes under these same names, so a list that is renamed here has to be
  // renamed there too.
  RecordLists::Add("creator.docs", &DocChoices::All, "flow.docs.unknownDoc");
  RecordLists::Add("creator.doc_boards", &Boards, "flow.docs.unknownBoard");
  RecordLists::Add("creator.doc_kbs", &BasesOrAny, "flow.docs.unknownKb");
  DynamicDropdownRegistry::Register(
      "creator.doc_sections",
      {.options = [] { return SectionsOf(""); }, .optionsFor = &SectionsOf, .say = &SaySection});
  // The names stand in the order of the function's parameters after the run. For docs_show_page
  // that puts the page before the document.
  BlockCommandRegistry::Register("docs_open", {"document", "page", "audience"}, &ShowDocument);
  UseWords::Add("docs_open", "use.read");
  BlockCommandRegistry::Register("docs_give", {"document", "audience"}, &GiveDocument);
  BlockCommandRegistry::Register("docs_show_page", {"page", "document", "board"}, &ShowPage);
  BlockCommandRegistry::Register("docs_close", {"audience"}, &CloseDocument);
  BlockCommandRegistry::Register<DocOpened>("trigger_doc_opened");
  BlockCommandRegistry::Register<DocRead>("trigger_doc_read");
  BlockCommandRegistry::Register<DocSearched>("trigger_doc_search");
  ValueReporters::Register(
      "reporter_doc_share",
      [](const RoomPlayer* who, const std::string& document) {
        // What another player has read is known here only from what they share, and counts as 0
        // without that. One's own share is read directly.
        if (PersonValues::IsOther(who)) return PersonValues::Of(who, QueltDocs::ShareKey, document).value_or(0);
        return static_cast<float>(QueltDocs::ReadShare(document));
      },
      "creator.docs");
  ValueReporters::Register(
      "reporter_doc_time",
      [](const RoomPlayer* who, const std::string& document) {
        if (PersonValues::IsOther(who)) return PersonValues::Of(who, QueltDocs::SecondsKey, document).value_or(0);
        // One's own time is rounded to whole seconds, so 12.6 is reported as 13.
        return std::nearbyint(QueltDocs::SecondsOn(document));
      },
      "creator.docs");
  ValueReporters::Register(
      "reporter_board_page",
      [](ExecutableContext*, const std::string& board) {
        const QueltDocBoard* found = QueltDocBoard::Find(board);
        // Page 0 tells a script that there is no such board.
        return found ? static_cast<float>(found->Page()) : 0;
      },
      "creator.doc_boards");
  // Needs no separate case for other players, because HasRead takes the player itself and reads
  // null as oneself.
  BoolReporters::Register(
      "reporter_doc_read",
      [](const RoomPlayer* who, const std::string& document) { return QueltDocs::HasRead(document, who); },
      "creator.docs");
  BuildsOn::Add("docs", {"reporter_doc_", "reporter_board_"});
  TaskConditions::Register<ReadCondition>();
}

}  // namespace Quelt::Creator
