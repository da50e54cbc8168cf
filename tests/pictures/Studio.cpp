/*
 * Draws the window for making documents with sample content, at two desktop sizes and as on a
 * phone. One function builds the stage, fills the list, the page and the details of a Studio,
 * shows it and saves a first picture, then opens a Picker over it and saves a second. The actions
 * do nothing, since only the looks count.
 */
#include "app/interface/panels/Studio.h"

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/Picker.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

namespace {

// A coroutine, because the picker's entries take a function that returns a task for their picture.
Task<Own<Sprite>> Landscape() { co_return Sprite::Icon("landscape"); }

void DrawStudio(const std::string& name, Vector2 size, bool phone) {
  Stage stage(StartQuelt);
  // Device and size are settled before the studio is made, so it is laid out for them from the
  // start.
  Picture::OnDevice(phone);
  Picture::SetSize(size);
  stage.Run(0.1);
  Own<Studio> studio = Studio::Make("Studio", {.backKey = "library.title", .strip = phone});
  studio->SetName("The eight planets", Action<const std::string&>([](const std::string&) {}));
  studio->SetSaved(Studio::Saved);
  studio->SetToDo({{"3 lines have no French", {}}});
  studio->AddTab("questions", "list", "gallery.quiz", {});
  studio->AddTab("map", "account_tree", "gallery.mapView", {});
  studio->OpenTab("questions");
  studio->SetLanguages({{"en"}, {"fr", true}}, "en", {});
  studio->SetMore([] { return std::vector<QueltContextMenu::Item>(); });
  // The last function answers false for Redo and true for the other three, so both states of a
  // deed are in the picture.
  for (Studio::Deed deed : {Studio::Undo, Studio::Redo, Studio::Preview, Studio::Start})
    studio->Let(deed, Action<>([] {}), [deed] { return deed != Studio::Redo; });
  for (const char* question : {"Which planet is the largest?", "The Moon is a planet.", "Which of these is Saturn?"}) {
    QueltButton& row =
        CreatorUI::Button(studio->list(), question, ButtonVariant::Ghost, "check_circle", {}, ControlSize::Small);
    Quelt::UI::QueltUIFactory::FillWidth(row);
    row.node().Get<RowLayout>()->SetAlign(Align::MiddleLeft);
  }
  Quelt::UI::QueltUIFactory::FillWidth(
      CreatorUI::Button(studio->listFoot(), "gallery.publish", ButtonVariant::Secondary, "add", {}));
  Box& page = studio->Page(720);
  CreatorUI::Area(page, "gallery.description.hint", "Which planet is closest to the Sun?", {});
  for (const char* answer : {"Mercury", "Venus", "Mars"}) CreatorUI::Field(page, "", answer, {}, -1, false, 52);
  studio->Choose("check_circle", QueltLoc::Get("quiz.options"), Action<>([] {}));
  CreatorUI::SwitchRow(studio->details(), "gallery.subtitles", "", true, {});
  CreatorUI::Field(CreatorUI::LabelledRow(studio->details(), "gallery.volume"), "", "10", {});
  studio->Show(true);
  stage.Run(0.5);
  Picture::Save(stage, "studio-" + name);
  // Wrapped in a function so that each call starts a new task; one task could not be shared by two
  // entries.
  const auto picture = [] { return Landscape(); };
  // The first group has entries with pictures, the second has icon names instead. The chosen "b"
  // is the id of Ada, not her name.
  Picker::Open(studio->details(),
               {.groups = {{"list.scope.here",
                            {{"a", "Sol", "Talks and walks", "", picture}, {"b", "Ada", "Listens", "", picture}}},
                           {"library.title",
                            {{"c", QueltLoc::Get("motions.name.wave"), "", "waving_hand"}, {"d", "Nod", "", "check"}}}},
                .chosen = "b"});
  stage.Run(0.5);
  Picture::Save(stage, "studio-picker-" + name);
}

}  // namespace

// The window in which documents are made.
PICTURE("studio") {
  DrawStudio("wide", {1920, 1080}, false);
  DrawStudio("small", {1280, 720}, false);
  DrawStudio("phone", {2400, 1080}, true);
}
