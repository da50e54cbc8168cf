/*
 * Asks every registered question type on the gallery's workbench and shoots it twice, before and
 * after an answer. The whole round is done for a desktop in English and a phone in French, each on
 * a new stage, so nothing carries over. The answer is given by whichever control the card offers,
 * not by type, so a new type joins in without changes here.
 */
#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/gallery/Gallery.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

// Each type on the workbench: while it is asked, and after an answer.
PICTURE("questions") {
  struct {
    const char *name, *language;
    DeviceManager::device device;
    Vector2 size;
  } screens[] = {{"desktop", "en", DeviceManager::PC, {1920, 1080}},
                 {"phone", "fr", DeviceManager::MOBILE, {2400, 1080}}};
  for (const auto& screen : screens) {
    Stage stage(StartQuelt);
    Picture::SetSize(screen.size);
    Quelt::UI::QueltLoc::SetLanguage(screen.language);
    stage.Add("Device").Add<DeviceManager>([&](DeviceManager& made) { made.myDevice = screen.device; });
    Quelt::UI::Gallery::BuildScene(Scenes::Active());
    stage.Run(0.2);
    stage.Find("Gallery").Get<Quelt::UI::Gallery>()->Open("questions");
    stage.Run(0.4);
    for (size_t i = 0; i < QuestionTypes::All().size(); ++i) {
      const std::string name =
          "questions-" + std::string(screen.name) + "-" + std::string(QuestionTypes::All()[i]->Id());
      EventSystem::Current()->Select(nullptr);  // as for whoever presses the list
      // The index in QuestionTypes::All() is also the index in the list, so both must keep the
      // same order.
      stage.Find("Workbench/Editor/Type").Get<DropDown>()->SetValue(static_cast<int>(i));
      stage.Run(0.6);
      Picture::Shoot(name + "-asked.png");
      if (Node* found = stage.Find("Workbench").Find("Card")) {
        Node& card = *found;
        // A card with answers gets Answer_1 pressed; otherwise the first text field gets "25". A
        // card with neither goes straight to Confirm, if it has one.
        if (Node* answer = card.Find("Answer_1"))
          answer->Get<Button>()->Press();
        else if (auto* field = card.Below<TextField>())
          field->SetText("25");
        if (Node* confirm = card.Find("Confirm")) {
          EventSystem::Current()->Select(confirm);  // whoever presses it no longer types
          confirm->Get<Button>()->Press();
        }
      }
      stage.Run(0.6);
      Picture::Shoot(name + "-answered.png");
      // The popup is closed before the next type is chosen, so it does not lie over the next
      // picture.
      Quelt::UI::QueltPopup::Close();
    }
  }
}
