/*
 * Furnishes a small reception at night and describes what happens there as events and timed tasks.
 * Furnish first places the things and keeps their ids, then gives these to Add, which turns a
 * trigger and its effects into one entry of events, and one of tasks if there is a time. The ids
 * must exist before the events that name them.
 */
#include "service/seed/OldReception.h"

// With a time it is a task; without one it can begin whenever its trigger happens.
void OldReception::Add(const char* name, const char* group, const char* about, const char* trigger,
                       const std::string& main, std::initializer_list<Step> steps, int seconds) {
  // The number of events so far goes into the id, so ids differ within one list but depend on the
  // order of the calls.
  const std::string id = "00000000-0000-4000-8000-00000000000" + std::to_string(events.size()) + "1000000";
  Json targets = Json::array(), effects = Json::array();
  for (const Step& step : steps) {
    // The targets and the flags in effects are filled side by side and must stay equally long.
    targets.push_back({{"targetEvent", step.what},
                       {"targetId", step.target},
                       {"AdditionalTarget", ""},
                       {"AdditionalTargetName", ""}});
    effects.push_back(true);
  }
  events.push_back({{"id", id},
                    {"eventName", name},
                    {"groupName", group},
                    {"description", about},
                    {"trigger", trigger},
                    {"mainObjectId", main},
                    {"targetObjects", targets},
                    {"isEvent", effects},
                    {"deleteOnTrigger", true},
                    {"hideOnStart", false},
                    {"isStarted", seconds < 0}});
  // A time of 0 still makes a task; only a negative one leaves the event started from the
  // beginning. The order is the number of tasks before this one: 0, 1, 2.
  if (seconds >= 0) tasks.push_back({{"eventid", id}, {"order", tasks.size()}, {"duration", seconds}});
}

OldReception OldReception::Furnish(SeedScene& scene) {
  constexpr double Top = 0.942;  // of the counter
  scene.Arrival({0, 0, 0, 0});
  scene.Look({{"sky", "moon"}, {"ground", "grass"}, {"platform", true}, {"skyTurn", 20}});
  scene.Model("Reception", "shop-counter", {0, 0, 5, 180});
  scene.FixLast();
  const std::string bell = scene.Model("Bell", "counter-bell", {-0.3, Top, 4.9, 180});
  scene.FixLast();
  // Doesn't play when clicked itself: the events of the bell start it. It sits at half the height
  // of the counter, 0.471, below the bell.
  const std::string sound =
      scene.Document("AUDIO", "Ringing", "bell.wav", {-0.3, Top / 2, 5, 180}, 0.3,
                     {{"clickPlay", false}, {"buttons", false}, {"volume", 0.8}, {"spatial", true}, {"range", 15}});
  const std::string letter = scene.Model("Letter", "letter", {0.5, Top, 4.9, 160});
  scene.FixLast();
  const std::string lantern = scene.Model("Lantern", "floor-lamp", {-3.4, 0, 4.6, 180});
  scene.FixLast();
  const std::string light = scene.Lamp("Lantern light", {-3.4, 1.6, 4.6});

  OldReception made;
  made.Add("Bell", "Evening", "It rings when it is clicked", "ClickObject", bell, {{"PlayAudio", sound}});
  made.Add("Lantern wakes", "Evening", "For whoever comes near", "EnterCollideWithPlayer", lantern,
           {{"ShowObject", light}});
  // back() means the event just added, so this line must directly follow its Add.
  made.events.back()["hideOnStart"] = true;  // it begins dark
  made.Add("Lantern sleeps", "Evening", "When they go away", "ExitColliderWithPlayer", lantern,
           {{"HideObject", light}});
  // From here on the last argument makes tasks, in the order in which people are to do them: 60,
  // 60 and 30 seconds.
  made.Add("Go to the lantern", "Tasks", "It is dark, but it will wake", "EnterCollideWithPlayer", lantern,
           {{"ShowObject", light}}, 60);
  made.Add("Take the letter", "Tasks", "It lies on the reception", "ClickObject", letter, {{"HideObject", letter}}, 60);
  // Besides the sound, this brings back the letter that the task before has hidden.
  made.Add("Ring the bell", "Tasks", "Somebody may hear it", "ClickObject", bell,
           {{"PlayAudio", sound}, {"ShowObject", letter}}, 30);
  return made;
}
