/*
 * Fills a learner's notebook with clues, notes, a link and a pin, then opens the tools of the kit
 * one after another and saves pictures of them. Write runs before the first window opens, so that
 * the book has something to show, and the photo from the camera joins it before the window and the
 * host's PDF are made. One visitor stays in the lesson throughout and carries her state along, so
 * the order of the steps matters. The last pictures repeat two of the windows as on a device.
 */
#include "app/activity/cards/InfoCard.h"
#include "app/activity/hands/ItemLookCloser.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/kit/KitCalculator.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/kit/KitHost.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/kit/KitScanner.h"
#include "app/activity/kit/KitSettingsPanel.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Command.h"
#include "base/data/Files.h"
#include "engine/input/Mouse.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/PlanetsLesson.h"

using namespace Quelt::Creator;

namespace {

void Write() {
  QueltKit::Found({.def =
                       [] {
                         ClueDef clue = ClueDef::Fresh("A lamp that nobody lit");
                         clue.text.Set("It was still warm when Hugo came in.");
                         return clue;
                       }(),
                   .where = Quelt::UI::QueltLoc::Get("kit.source.infoOn", {"the lamp"})});
  for (const QueltItem* item : QueltItem::Present()) {
    if (item->Def()) ItemLookCloser::Show(item->Unit());
  }
  // A copy, taken after the finds above, so that the ids stay readable while the calls below
  // change the book. With fewer than two clues nothing can be linked, and the notes and the pin
  // are left out too.
  const auto clues = QueltKit::Book().clues;
  if (clues.size() < 2) return;
  QueltKit::SetNote(clues[0].id, "Ask Hugo when he was here.");
  QueltKit::MarkImportant(clues[0].id, true);
  QueltKit::Link(clues[0].id, clues[1].id);
  QueltKit::Pin({.kind = NotePin::Info,
                 .reference = "object:1",
                 .title = "The stairs",
                 .text = "They are closed until all are back."});
  QueltKit::WriteNote("", "مفتاح الباب القديم\n线索在书里");
}

}  // namespace

// What learners find in the lesson, and what their host reads of it.
PICTURE("notebook") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!PlanetsLesson{mila}.Enter()) return;
  for (const char* tool : {"scanner", "calculator", "camera"}) QueltKit::SetToolHere(tool, true);
  Write();
  mila.stage.Press(Key::Escape);
  mila.Run(1);
  KitCamera::Open();
  mila.Run(0.6);
  mila.stage.Press(Key::Space);
  // Waits for the photo itself, because taking it needs an unknown number of frames. The answer is
  // not looked at: without a photo, the pictures still go on.
  mila.Until([] { return !QueltKit::Book().photos.empty(); }, 20);
  Picture::Save(mila, "notebook-camera", 1);
  mila.stage.Press(Key::Escape);
  KitWindow::Open();
  Picture::Save(mila, "notebook-window", 1);
  KitWindow::Close();
  KitScanner::Open();
  Picture::Save(mila, "notebook-scanner", 1);
  mila.stage.Press(Key::Escape);
  KitCalculator::Open();
  // Types 12 × 3 =, which makes 36. The buttons are found by the sign in their name, so "×" must
  // be that very character.
  for (const char* key : {"1", "2", "×", "3", "="}) mila.stage.Click("Key_" + std::string(key));
  Picture::Save(mila, "notebook-calculator", 1);
  KitCalculator::Close();
  mila.Run(9);  // the backend gets it
  KitHost::Open();
  mila.Run(2);
  Picture::Save(mila, "notebook-host", 1);
  const Task<std::string> pdf = KitHost::Pdf(QueltKit::Book(), "Mila");
  if (!mila.Until([&] { return pdf.Done(); }, 30)) return;
  mila.stage.Click(*mila.stage.Find("QueltKitHost").Find("Close"));
  mila.Run(1);  // names make way for the map again
  const std::string file = Picture::Path("notebook.pdf");
  Files::Write(file, pdf.Result());
  // Only the first page becomes a picture, at 90 dots per inch. With -singlefile no page number is
  // added to the name, so it ends up as notebook-pdf.png.
  RunCommand({"pdftoppm", "-r", "90", "-png", "-f", "1", "-l", "1", "-singlefile", file, Picture::Path("notebook-pdf")},
             20);
  // Held in a variable because it is switched off again below, before the pictures on a device.
  Editing editing(true);
  KitSettingsPanel::Toggle();
  mila.Run(0.5);
  Picture::Press(mila, "Clue_k.home/Row/Edit");
  Picture::Save(mila, "notebook-settings", 1);
  KitSettingsPanel::Close();
  editing = false;
  Picture::OnDevice(true);
  KitWindow::Open();
  Picture::Save(mila, "notebook-window-phone", 1);
  KitCamera::Open();
  Picture::Save(mila, "notebook-camera-phone", 1);
}
