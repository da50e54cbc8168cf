#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"

using namespace Quelt::Creator;
using Tasks = QueltEventsScenarios;

// The old reception: before and while the lantern wakes, and the card of the task on a computer and a phone.
PICTURE("older") {
  for (const bool phone : {false, true}) {
    Visitor jonas("jonas");
    Picture::OnDevice(phone);
    if (!phone) Picture::SetSize({1280, 720});
    jonas.Row(jonas.FindScene("The old reception")).startOnlineDirectly();
    if (!jonas.Arrive()) return;
    jonas.Appear();
    const auto save = [&](const std::string& name) {
      jonas.Run(1);
      Picture::Shoot("older-" + name + ".png");
    };
    Stand(jonas, {0, 0, 0}, 0);
    if (!phone) save("reception");
    Tasks::StartEvents();
    save(phone ? "task-phone" : "task");
    if (phone) return;
    Stand(jonas, {3.4f, 0, 3.2f}, -20);  // the plan's x runs to the other side
    save("lantern");
    jonas.Run(62);
    save("failed");
  }
}
