/*
 * Lets a creator switch the scene's knowledge bases on and off and set from when on their
 * documents can be read. The switches for bases and for keeping on reading end in SceneDocsBlock
 * records: Write saves to the record of the scene itself, while switching a base off goes through
 * every record. Entries reads the state back for the list, and AddRow gives a chosen base a button
 * that leads to OpenReveal. FillReveal fills that window from the library, and what is picked
 * there goes to RevealRules.
 */
#include "app/activity/documents/studio/QueltDocsPanel.h"

#include "app/activity/clues/QueltClues.h"
#include "app/activity/documents/DocsSection.h"
#include "app/activity/documents/RevealRules.h"
#include "app/blocks/workspace/picking/ObjectRolePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/HintApart.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/documents/OpenDocument.h"
#include "app/making/panels/CreatorPick.h"
#include "app/making/saving/SavedLine.h"
#include "app/space/elements/SceneRecord.h"
#include "engine/interface/controls/Control.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

std::vector<SceneDocs*> Records() { return QueltRecords::All<SceneDocs>(SceneDocsBlock::Block); }

// One record is made when something is first chosen.
template <class F>
void Write(F change) {
  const std::vector<SceneDocs*> records = Records();
  // Several records may exist, but only the one on the scene's own element is written here. Its
  // block is copied into the draft, so a setting that change does not touch, such as keepReading
  // while a base is added, is saved along unchanged.
  const auto kept = std::ranges::find_if(
      records, [](SceneDocs* one) { return &one->element() == QueltRecords::OfScene(SceneDocsBlock::Block); });
  Draft<SceneDocsBlock> draft(kept == records.end() ? SceneDocsBlock() : (*kept)->block());
  change(*draft);
  SceneRecord::Save(SceneDocsBlock::Block, "docs.panel.recordName", draft, Action<bool>([](bool saved) {
                      if (!saved) UI::QueltToasts::ShowKey("zones.createFailed", UI::ToastKind::Error);
                    }));
}

// The window opened last. Setting this to nullptr drops it, which is how the done button, the
// deletion of the base and its removal from the scene all end it.
PerRun<Own<CreatorModal>> reveal;

// Looks the base up anew at each fill, so changed chapters show up; opened only says which base is
// meant. A base known to be deleted ends the window, while one that is merely not found leaves the
// page empty.
void FillReveal(Node& page, const DocDef& opened) {
  const QueltDocs::Store::Typed base = QueltDocs::Library().FindHere(opened.id);
  if (!base && QueltDocs::Library().IsGone(opened.id)) {
    OpenDocument<DocDef>::SayDeleted(QueltDocs::Library(), opened);
    // This drops the window that page belongs to, so nothing after it may touch page.
    reveal = nullptr;
    return;
  }
  if (!base) return;
  CreatorUI::Hint(page, "docs.reveal.hint");
  CreatorPick::Options options;
  for (const RevealRules::Choice& one : RevealRules::All()) options.push_back({.id = one.rule, .words = one.words});
  for (const DocChapter& chapter : base->chapters) {
    CreatorUI::Overline(page, "").SetTags(false).SetText(chapter.name.Get());
    for (const std::string& reference : chapter.docs) {
      Box& row = CreatorUI::LabelledRow(page, "", 300);
      row.node().name = reference;
      Label& name = *row.node().Below<Label>();
      name.SetTags(false).SetText(QueltDocs::NameOf(reference)).SetWrap(false).SetOverflow(Overflow::Ellipsis);
      DocsSection::ShowName(name, reference).Forget();
      // All rows share options, so two documents with the same missing condition add it to the
      // list once.
      const std::string now = RevealRules::Of(reference);
      // The chosen condition may be gone from the scene: it stays in the list until somebody chooses another.
      if (std::ranges::find(options, now, &CreatorPick::Option::id) == options.end())
        options.push_back({.id = now, .words = QueltLoc::Get("docs.reveal.missing")});
      Factory::FillWidth(CreatorPick::Field(
          row, options, now,
          Action<const std::string&>([reference](const std::string& to) { RevealRules::Set(reference, to); })));
    }
  }
}

// Clues can stand in documents that have to be read first: until then they would seem to be gone.
Task<> ReadClues(Ref<CreatorModal> modal, Action<> fill) {
  // The window may be closed while the clues load, so it is checked again before its body is
  // filled a second time.
  co_await QueltClues::Load();
  if (modal && modal->body) CreatorUI::Refill(*modal->body, fill);
}

}  // namespace

void QueltDocsPanel::Choose(const std::string& base, bool on) {
  if (on)
    return Write([&](SceneDocsBlock& block) {
      // Erasing first keeps a base from standing in the list twice: choosing a in [a, b] gives [b,
      // a].
      std::erase(block.kbs, base);
      block.kbs.push_back(base);
    });
  // A base can stand in any record, not just the one Write uses, so each is searched. Records
  // without it are left unchanged.
  for (SceneDocs* record : Records()) {
    if (std::ranges::count(record->block().kbs, base))
      QueltRecords::Change(*record, [&](SceneDocsBlock& block) { std::erase(block.kbs, base); });
  }
}

void QueltDocsPanel::Build(Node& card) {
  CreatorUI::Button(card, "docs.panel.show", ButtonVariant::Secondary, "description",
                    Action<>([] { ObjectRolePicker::Ask("document", "docs.board.pick"); }), ControlSize::Small,
                    "docs.panel.show.tip");
  CreatorUI::Button(card, "docs.panel.library", ButtonVariant::Ghost, "open_in_new",
                    {this,
                     [this] {
                       Close();
                       QueltLibrary::Open(DocDef::Kind);
                     }},
                    ControlSize::Small);
  // Starts as off only for the moment: Entries sets the real value and hides the whole row, found
  // here as the parent of the switch, while the scene has no record.
  keeps_ = CreatorUI::SwitchRow(
      card, "docs.panel.keepReading", "docs.panel.keepReading.hint", false,
      Action<bool>([](bool on) { Write([on](SceneDocsBlock& block) { block.keepReading = on; }); }));
  keepsRow_ = *keeps_->node().parent();
  HintApart(card, "docs.panel.hint");
}

std::string_view QueltDocsPanel::EmptyKey() const {
  return QueltDocs::Library().MineRead() ? "docs.panel.noKb" : "docs.library.loading";
}

// Besides collecting the list, this brings the keep-reading switch up to date. It is set quietly
// because its action would write to the record.
std::vector<CreatorPanel::Entry> QueltDocsPanel::Entries() {
  keepsRow_->SetActive(!Records().empty());
  keeps_->SetQuietly(QueltDocs::KeepsReading());
  std::vector<Entry> entries;
  const std::vector<std::string> here = QueltDocs::SceneKnowledge();
  for (const DocDef& document : QueltDocs::Library().Here()) {
    if (!document.IsKnowledge()) continue;
    // The rank is the number of entries so far, so documents skipped above leave no gap: the first
    // two knowledge bases get 0 and 1.
    entries.push_back({.name = document.Name(),
                       .about = DocsSection::Meta(document),
                       .chosen = std::ranges::count(here, document.id) > 0,
                       .press = {},
                       .rank = static_cast<int>(entries.size()),
                       .id = document.id});
  }
  return entries;
}

void QueltDocsPanel::AddRow(Node& list, const Entry& entry) {
  Box& card = CreatorUI::Card(list, "Base_" + entry.id, ColorRole::SurfaceSunken, 10, 10, 6);
  // The id is copied into the action, as entry is only a reference. Refresh comes after Choose so
  // that the list is asked for again with the new choice.
  Toggle& toggle = CreatorLists::SwitchRow(card, entry.name, entry.chosen, {this, [this, id = entry.id](bool on) {
                                                                              Choose(id, on);
                                                                              Refresh();
                                                                            }});
  CreatorUI::Words(*toggle.node().parent()->Child("Words"), entry.about, TextRole::Caption, ColorRole::TextMuted);
  if (!entry.chosen) return;
  CreatorUI::Button(card, "docs.panel.reveal", ButtonVariant::Ghost, "visibility",
                    Action<>([id = entry.id] { OpenReveal(id); }), ControlSize::Small, "docs.panel.reveal.tip");
}

// ---- from when on each of its documents can be read

void QueltDocsPanel::OpenReveal(const std::string& id) {
  constexpr int Order = 29004;
  const QueltDocs::Store::Typed base = QueltDocs::Library().FindHere(id);
  if (!base) return;
  reveal = CreatorUI::MakeModal("QueltDocsReveal", "docs.reveal.title", 760, 640, true, Order);
  CreatorModal& modal = **reveal;
  const Action<> close([] { reveal = nullptr; });
  modal.Closing.Listen(close);
  modal.Kicker(base->Name());
  const Action<> fill(&modal, [&modal, base] { FillReveal(*modal.body, *base); });
  // A colleague may also take it out of the scene.
  QueltRecords::Changed->Listen(
      Action<std::string_view, RuntimeMadeObject&>(&modal, [base](std::string_view kind, RuntimeMadeObject& record) {
        // Records of other kinds, and changes after which the scene still has this base, do not
        // concern this window. Otherwise a notice offers to choose the base again, and the window
        // goes.
        if (kind != SceneDocsBlock::Block || std::ranges::count(QueltDocs::SceneKnowledge(), base->id)) return;
        DeletionWatch::Say(record, base->Name(), Action<>([id = base->id] { QueltDocsPanel::Choose(id, true); }));
        reveal = nullptr;
      }));
  FollowsDocuments::On(*modal.body, {&modal, [&modal, fill] { CreatorUI::Refill(*modal.body, fill); }});
  // Fills the window at once with what is known; ReadClues fills it again when the clues are
  // there.
  CreatorUI::Refill(*modal.body, fill);
  ReadClues(Ref(modal), fill).Forget();
  SavedLine::Add(*modal.footer, {});
  CreatorUI::Button(*modal.footer, "common.done", ButtonVariant::Primary, "check", close);
  modal.Show(true);
}

}  // namespace Quelt::Creator
