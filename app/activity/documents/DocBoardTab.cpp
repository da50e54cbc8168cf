/*
 * Lets an object show a document, and fills the inspector tab where that is set. Register enters
 * the tab and the role, MakeBoard gives an object the block that makes it a board, and PutUp has a
 * maker pick the object for a given document. Ask gathers sheets and PDFs into choices_, and if
 * the list has changed it has the tab built again, which draws the page with the new list. What is
 * changed on the page goes through Edit into the block of the board.
 */
#include "app/activity/documents/DocBoardTab.h"

#include "app/activity/documents/QueltDocs.h"
#include "app/activity/screens/ScreenFace.h"
#include "app/blocks/workspace/picking/ObjectRolePicker.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FieldName.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/QueltObjectRoles.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/media/QueltPdfBoard.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

// The order is that of the dropdown, whose index is used to read from this array again.
constexpr std::array Faces{ScreenBlock::Front, ScreenBlock::Back, ScreenBlock::Left, ScreenBlock::Right,
                           ScreenBlock::Top};

// Words, people, things to take, areas and other screens are no boards.
bool CanBe(const RuntimeMadeObject& object) {
  return QueltRecords::CanBecomeFixed(object) && !QueltRecords::Read(object, "screen") &&
         !object.node().Below<QueltPdfBoard>();
}

// Begins with a fresh block, so all but the face has its default. No document is chosen yet: PutUp
// or the tab does that.
void MakeBoard(RuntimeMadeObject& object, const ObjectRole::Done& done) {
  DocBoardBlock block;
  // The document goes on the side that faces the viewer. Without a camera the face stays unset.
  if (const ::Camera* camera = QueltViewer::Camera())
    block.face = ScreenFace::FaceToward(object.node(), camera->node().position());
  QueltRecords::Write(object, DocBoardBlock::Block, Record::ToTree(block, Record::Blocks));
  QueltToasts::ShowKey("docs.board.made", ToastKind::Success);
  // Comes after the block is written, since whoever waits for it may want to work with the
  // finished board.
  done(true);
}

}  // namespace

DocBoardTab::DocBoardTab() : FeatureTab(DocBoardBlock::Block, "docs.board.tab") {
  // The labels hold names and translated kinds, so a change of documents, of PDFs or of the
  // language makes them out of date.
  QueltDocs::Library().MineChanged.Listen(this, &DocBoardTab::Renew);
  QueltDocs::PdfsChanged->Listen(this, &DocBoardTab::Renew);
  QueltLoc::Changed().Listen(this, &DocBoardTab::Renew);
}

void DocBoardTab::Register() {
  QueltInspectorTabs::Register<DocBoardTab>();
  QueltObjectRoles::Register({.id = "document",
                              .icon = "description",
                              .titleKey = "roles.document",
                              .lineKey = "roles.document.line",
                              .tabId = DocBoardBlock::Block,
                              .order = 55,
                              .category = "look",
                              .block = DocBoardBlock::Block,
                              .used = true,
                              .can = &CanBe,
                              .make = &MakeBoard});
}

// The document is copied into the action, which runs when an object has been picked, long after
// this call has returned.
void DocBoardTab::PutUp(const std::string& document) {
  ObjectRolePicker::Ask("document", "docs.board.pick", Action<RuntimeMadeObject&>([document](RuntimeMadeObject& made) {
                          // If the object has no board, nothing is written. Otherwise only the
                          // document is changed, and the face that MakeBoard chose stays.
                          if (auto* board = made.node().Get<QueltDocBoard>())
                            QueltRecords::Change(*board, [&](DocBoardBlock& block) { block.doc = document; });
                        }));
}

// ---- what there is to show

void DocBoardTab::Renew() {
  // Before the first answer there is nothing to renew, as Show asks by itself when it finds no
  // list.
  if (choices_) Ask().Forget();
}

Task<> DocBoardTab::Ask() {
  // The exchange sets the flag and tells whether it was set already, so a second call ends here
  // while the first is under way.
  if (std::exchange(asking_, true)) co_return;
  // The tab can be gone after either wait. The members must not be touched until this has been
  // checked below.
  const Ref<DocBoardTab> self(*this);
  co_await QueltDocs::Library().LoadHere();
  const std::optional<std::vector<QueltDocs::Pdf>> pdfs = co_await QueltDocs::Pdfs();
  if (!self) co_return;
  asking_ = false;
  // Without the PDFs the list still offers the sheets, and the next Show asks once more.
  misses_ = !pdfs;
  std::vector<Choice> choices;
  const auto add = [&](std::string reference, const std::string& name, const char* kind) {
    // The kind stands behind the name, so that a sheet and a PDF with the same name can be told
    // apart.
    choices.push_back({std::move(reference), name + " (" + QueltLoc::Get(kind) + ")"});
  };
  for (const DocDef& document : QueltDocs::Library().Here()) {
    // Knowledge documents aren't offered for boards.
    if (!document.IsKnowledge()) add(document.Ref(), document.Name(), "docs.kind.sheet");
  }
  for (const QueltDocs::Pdf& pdf : pdfs.value_or(std::vector<QueltDocs::Pdf>()))
    add(DocRef::OfPdf(pdf.id), pdf.title, "docs.kind.pdf");
  // Compared before the old list is replaced. As long as the PDFs are missing, Show asks on every
  // build, so a rebuild without this test would lead to another request and another rebuild
  // without end. The first answer always counts as new, because there is no list to compare it
  // with.
  const bool same = choices_ && std::ranges::equal(*choices_, choices, [](const Choice& a, const Choice& b) {
                      return a.reference == b.reference && a.label == b.label;
                    });
  choices_ = std::move(choices);
  if (!same) QueltInspectorTabs::Rebuild(DocBoardBlock::Block);
}

// ---- the page

void DocBoardTab::Show(Node& page, QueltDocBoard& board) {
  if (!choices_ || misses_) Ask().Forget();
  const DocBoardBlock& block = board.block();
  AddDocument(page);
  // Just the upper end of the field. The number of pages in the document isn't looked up here.
  constexpr int LastPage = 9999;
  FormRows(page, InspectorTab::LabelWidth)
      .Count("docs.board.page", block.page, 1, LastPage,
             {this, [this](int number) { Edit([&](DocBoardBlock& changed) { changed.page = number; }); }});
  FormRows::WordButtons(page, "docs.board.pagesFor", {DocBoardBlock::OnlyMe, DocBoardBlock::Everyone}, block.pagesFor,
                        Sets(&DocBoardBlock::pagesFor));
  FormRows::WordButtons(page, "docs.board.turners", {DocBoardBlock::TurnAll, DocBoardBlock::TurnEditors}, block.turners,
                        Sets(&DocBoardBlock::turners));
  // Both switches differ in their key and in the member they set. The pointer to that member is
  // copied into the listener, which lives on after this call.
  const auto turn = [&](const char* key, bool on, bool DocBoardBlock::* field) {
    CreatorUI::SwitchRow(
        page, key, std::string(key) + ".hint", on,
        {this, [this, field](bool now) { Edit([&](DocBoardBlock& changed) { changed.*field = now; }); }});
  };
  turn("docs.board.reader", block.reader, &DocBoardBlock::reader);
  turn("docs.board.kit", block.kit, &DocBoardBlock::kit);

  // Built from Faces in its order, so that a place in the dropdown is also a place in the array.
  std::vector<std::string> sides;
  for (const char* face : Faces) sides.push_back(QueltLoc::Get(std::string("screens.face.") + face));
  CreatorUI::Dropdown(
      CreatorUI::LabelledRow(page, "docs.board.face", InspectorTab::LabelWidth), sides,
      CreatorLists::PlaceIn(Faces, block.face.value_or("")),
      {this, [this](int at) { Edit([&](DocBoardBlock& changed) { changed.face = Faces[static_cast<size_t>(at)]; }); }});

  Factory::Divider(page);
  Box& actions = CreatorUI::Row(page, "Actions", 8, 38);
  QueltButton& open = CreatorUI::Button(actions, "docs.board.open", ButtonVariant::Secondary, "visibility",
                                        {this,
                                         [this] {
                                           // Asked for on the click, as the board may be gone
                                           // since the page was drawn.
                                           if (feature()) feature()->Use();
                                         }},
                                        ControlSize::Small, "docs.board.open.tip");
  // There is nothing to open until a document has been chosen.
  open.SetInteractable(block.doc.has_value());
  Factory::FillWidth(open);
  Factory::FillWidth(CreatorUI::Button(actions, "docs.board.remove", ButtonVariant::Ghost, "delete",
                                       {this,
                                        [this] {
                                          if (feature()) feature()->Remove();
                                          QueltToasts::ShowKey("docs.board.removed");
                                        }},
                                       ControlSize::Small, "docs.board.remove.tip"));
}

void DocBoardTab::AddDocument(Node& page) {
  FieldName(page, "docs.board.doc");
  // No list and an empty list are two things: the first is still on its way, the second offers to
  // write a new sheet.
  if (!choices_) return CreatorUI::Hint(page, "docs.board.loading"), void();
  if (choices_->empty()) {
    return (void)CreatorLinks::Row(page, "docs.board.noDocs", "docs.newSheet",
                                   Action<>([] { QueltLibrary::OpenNew(DocDef::Kind); }), "add");
  }
  std::vector<std::string> labels;
  for (const Choice& choice : *choices_) labels.push_back(choice.label);
  // Also finds nothing if the board shows a document that is no longer on the list, not just if it
  // shows none.
  const auto now = std::ranges::find(*choices_, feature()->block().doc.value_or(""), &Choice::reference);
  const bool none = now == choices_->end();
  if (none) labels.insert(labels.begin(), QueltLoc::Get("docs.board.choose"));
  // The listener has its own copy of the choices, because Ask may replace choices_ while this
  // dropdown still shows the old labels.
  CreatorUI::Dropdown(page, labels, none ? 0 : static_cast<int>(now - choices_->begin()),
                      {this, [this, none, choices = *choices_](int at) {
                         // The added first line is a prompt, not a document.
                         if (none && at == 0) return;
                         const std::string& chosen = choices[static_cast<size_t>(at - none)].reference;
                         Edit(
                             [&](DocBoardBlock& changed) {
                               changed.doc = chosen;
                               // The page that was open belongs to the former document, so the new
                               // one begins at its first.
                               changed.page = 1;
                             },
                             true);
                       }});
}

}  // namespace Quelt::Creator
