#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/older/editor/EventsListView.h"
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/older/editor/QueltTriggerEventsUiManager.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

void Save(Visitor& who, const std::string& name) {
  who.Run(1.2);
  Frames::Picture().SavePng(Picture::Path("older-editor-" + name + ".png"));
}

}  // namespace

// Events by their groups, the form with what is missing, and the tasks.
PICTURE("older-editor") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::SetSize(phone ? Vector2{1200, 540} : Vector2{1280, 720});
    Picture::OnDevice(mila.stage, phone);
    if (!mila.EnterStudio() || !mila.Appear()) std::printf("  nobody arrives\n");
    UserData::Instance->isAdmin = true;
    QueltCreatorNet::SetRoomInfo(OlderRoom::ReadKey, "1");
    std::vector<std::string> things;
    for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get())
      if (!element->objectApiID.empty()) things.push_back(element->objectApiID);
    Expect(things.size() > 2, "The studio is empty");
    struct {
      const char *id, *name, *about, *group, *trigger, *effect;
    } events[]{
        {"1", "Ring the bell", "A click rings it", "Morning", "ClickObject", "PlayAudio"},
        {"2", "Wake the lantern", "It wakes when somebody comes", "Morning", "EnterCollideWithPlayer", "ShowObject"},
        {"3", "Open the cupboard", "Find the key first", "Morning", "ClickObject", "StartAnimation"},
        {"4", "Count the visitors", "One more at the door", "", "EnterCollideWithPlayer", "AddToCounter"},
        {"5", "Hide the note", "Once it was read", "", "ClickObject", "HideObject"}};
    for (const auto& one : events) {
      QueltTriggerEventManager::Create({.id = one.id,
                                        .eventName = one.name,
                                        .description = one.about,
                                        .groupName = one.group,
                                        .trigger = one.trigger,
                                        .mainObject = things[0],
                                        .targetObjects = {{.kind = one.effect, .target = things[1]}}});
    }
    mila.Until([] { return QueltTriggerEventManager::queltEventsList().size() == 5; }, 10);
    const std::string kind = phone ? "phone-" : "";
    QueltEventsScenariosUiManager& window = QueltEventsScenariosUiManager::Ensure();
    window.Open();
    QueltTriggerEventManager::Start("2");
    Save(mila, kind + "list");
    QueltTriggerEventsUiManager& form = QueltTriggerEventsUiManager::Ensure();
    form.Edit(*QueltTriggerEventManager::Find("5"));
    form.AddConditionUi();
    form.PhotonCreateEvent();
    Save(mila, kind + "form");
    for (const char* id : {"1", "3", "5"}) QueltEventsScenarios::Add(id, 90);
    window.studio().OpenTab("tasks");
    Save(mila, kind + "tasks");
    if (phone) continue;
    window.Close();
    Quelt::UI::QueltLoc::SetLanguage("fr");
    window.studio().OpenTab("events");
    window.Open();
    Save(mila, "french");
    Quelt::UI::QueltLoc::SetLanguage("en");
  }
}
