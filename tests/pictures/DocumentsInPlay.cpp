/*
 * Photographs documents as learners meet them in their kit and as a trainer chooses them in the
 * studio's panels. Sheets are created first, because the knowledge base refers to them by what
 * Sheet returns; the base is then chosen for the scene, and the kit opens once the scene knows it.
 * The later pictures build on the earlier state: the given letters, the reading progress and the
 * reveal rule stay in place up to the phone picture at the end.
 */
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/documents/RevealRules.h"
#include "app/activity/documents/studio/QueltDocsPanel.h"
#include "app/activity/kit/KitWindow.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/QueltEditRail.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

template <class T>
T Done(Visitor& visitor, Task<T> task) {
  visitor.Until([&] { return task.Done(); });
  return task.Result();
}

// Creates a document whose first block is a heading with the title, followed by a text block for
// each paragraph. It returns the reference that chapters, reading progress and reveal rules use,
// not the bare id.
std::string Sheet(Visitor& mila, const char* title, std::vector<const char*> paragraphs) {
  DocDef sheet;
  sheet.title.Set("en", title);
  const auto add = [&](const char* sort, const char* words) {
    SheetBlock& block = sheet.blocks.emplace_back();
    // The size already counts the new block, so ids start at b1: a sheet with one paragraph has b1
    // for its heading and b2 for its text.
    block.id = "b" + std::to_string(sheet.blocks.size());
    block.t = sort;
    block.text.Set("en", words);
  };
  add("heading", title);
  for (const char* words : paragraphs) add("text", words);
  return Done(mila, QueltDocs::Library().Create(sheet)).document->Ref();
}

}  // namespace

// What learners find in their kit, and where their trainer chooses it.
PICTURE("documents-in-play") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  const std::string night = Sheet(mila, "The night of the storm",
                                  {"At nine the lamp went out. Nobody was on the stairs.",
                                   "The keeper says that he slept. His boots were wet in the morning."});
  const std::string lamp = Sheet(mila, "How the lamp works", {"Oil, a wick and a lens of 92 pieces of glass."});
  const std::string log = Sheet(mila, "Log of the keeper", {"12 March: fog. 13 March: fog. 14 March: the storm."});
  DocDef base;
  base.kind = DocDef::Knowledge;
  base.title.Set("en", "The lighthouse");
  base.chapters = {{.name = LocText(Picture::InFrench() ? "Les faits" : "What happened"), .docs = {night, log}},
                   {.name = LocText("The tower"), .docs = {lamp}}};
  const std::string id = Done(mila, QueltDocs::Library().Create(base)).document->id;
  QueltDocsPanel::Choose(id, true);
  // The choice takes a while to reach the scene, and the kit should not be photographed before it
  // has.
  mila.Until([] { return !QueltDocs::SceneKnowledge().empty(); });
  QueltDocs::Reading(lamp).percent = 60;
  KitWindow::Open(KitWindow::Documents);
  Picture::Save(mila, "documents-kit", 2);
  QueltDocs::Give(Sheet(mila, Picture::InFrench() ? "Lettres" : "Letters",
                        {"Dear Ada,", "the storm took the roof.", "Do you have nails?", "Yours, Hugo"}),
                  {QueltCreatorNet::Me()});
  mila.Until([&] { return mila.stage.Find("Search").shown(); }, 10);  // there is more to read now
  // The word is in the night's title, in the last entry of the log and in the letters, but not in
  // the sheet about the lamp, so the search has something to leave out.
  mila.stage.TypeInto("Search", "storm");
  mila.stage.Press(Key::Enter);
  Picture::Save(mila, "documents-kit-search", 2);
  KitWindow::Close();
  Picture::Edit(mila);
  QueltEditRail::OpenTool("documents");
  Picture::Save(mila, "documents-panel", 2);
  // Set before the reveal page opens, so that the page has a rule to show for the log.
  RevealRules::Set(log, "clue:lamp");
  QueltDocsPanel::OpenReveal(id);
  Picture::Save(mila, "documents-reveal", 2);
  // Editing ends before the kit is opened as a learner on a phone would see it.
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  Picture::OnDevice(true);
  KitWindow::Open(KitWindow::Documents);
  Picture::Save(mila, "documents-kit-phone", 2);
}
