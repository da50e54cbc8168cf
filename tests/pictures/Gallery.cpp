/*
 * Photographs the gallery of interface parts: its pages from top to end on two screens, a card and
 * a question as seen with a headset, and the windows that open over the pages. Each combination of
 * screen or window with a language gets a stage of its own, so nothing left open shows up in the
 * next picture. Pages are opened by name through the gallery, and file names are put together from
 * the same names.
 */
#include "app/gallery/Gallery.h"

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/data/Files.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

void Save(const std::string& name) { Picture::Shoot(name); }

}  // namespace

// Each page, scrolled through to its end.
PICTURE("gallery") {
  struct {
    const char* name;
    DeviceManager::device device;
    Vector2 size;
  } screens[] = {{"desktop", DeviceManager::PC, {1920, 1080}}, {"phone", DeviceManager::MOBILE, {2400, 1080}}};
  for (const auto& screen : screens) {
    for (const char* language : {"en", "fr"}) {
      Stage stage(StartQuelt);
      Picture::SetSize(screen.size);
      QueltLoc::SetLanguage(language);
      stage.Add("Device").Add<DeviceManager>([&](DeviceManager& made) { made.myDevice = screen.device; });
      Gallery::BuildScene(Scenes::Active());
      stage.Run(0.2);
      ScrollView& sheet = *stage.Find("Sheet").Get<ScrollView>();
      for (const Gallery::Page& page : Gallery::Pages()) {
        stage.Find("Gallery").Get<Gallery>()->Open(page.name);
        stage.Run(0.4);
        // Each step is 80 pixels less than the height on view, so neighbouring pictures overlap
        // and nothing falls between them.
        float hidden = sheet.Overflow().y, shown = sheet.viewport()->height() - 80;
        // Goes on until the picture before has reached the end. With 1000 hidden and steps of 800,
        // the parts begin at 0, 800 and 1000, and a fourth is refused as 1600 isn't below 1000. A
        // page that hides nothing still gets its one picture.
        for (int part = 0; part == 0 || static_cast<float>(part - 1) * shown < hidden; ++part) {
          // Position 1 is the top and 0 the end, so the share scrolled is taken from 1. It is
          // capped for the last part, and the divisor is at least 1 for pages with nothing hidden.
          sheet.SetPosition({0, 1 - std::min(static_cast<float>(part) * shown / std::max(hidden, 1.0f), 1.0f)});
          stage.Run(0.1);
          Save("gallery-" + std::string(screen.name) + "-" + language + "-" + std::string(page.name) + "-" +
               std::to_string(part + 1) + ".png");
        }
      }
    }
  }
}

// As somebody sees it who wears a headset and points at a button.
PICTURE("gallery-headset") {
  // Made before the stage, so it is destroyed after it.
  SimulatedHeadset headset;
  Stage stage(StartQuelt, std::string(Gallery::SceneName));
  Headset::SetDevice(&headset);
  Picture::SetSize({1920, 1080});
  stage.Run(0.3);
  auto point = [&](std::string_view name, const char* picture) {
    headset.Point(Hand::Right, OnPanel(stage.Shown(name)));
    stage.Run(0.5);
    Save("gallery-headset-" + std::string(picture) + ".png");
  };
  stage.Find("Gallery").Get<Gallery>()->Open("cards");
  stage.Run(0.3);
  point("Card", "cards");
  QueltToasts::ShowKey("gallery.toast.success.text", ToastKind::Success);
  QueltPopup::Ask(QueltLoc::Get("gallery.popup.delete"), QueltLoc::Get("gallery.popup.delete.about"),
                  QueltLoc::Get("gallery.delete"), QueltLoc::Get("common.cancel"), {}, {}, true);
  stage.Run(0.3);
  point("ConfirmButton", "popup");
  // The headset lives only in this function, so the pointer to it is taken back before it goes.
  Headset::SetDevice(nullptr);
}

// What opens over the pages.
PICTURE("gallery-open") {
  struct Shot {
    const char *page, *press, *name;
    // Seconds between the click and the picture; "busy" alone asks for more.
    double wait = 0.6;
  };
  for (const char* language : {"en", "fr"}) {
    for (const Shot& shot : {Shot{"messages", "Try popup.danger", "question"},
                             {"messages", "Try popup.prompt", "prompt"},
                             {"messages", "Try popup.picture", "picture"},
                             {"messages", "Try openMenu", "menu"},
                             {"choices", "sorted", "dropdown"},
                             {"choices", "Try colour.choose", "colour"},
                             {"tools", "Try files.one", "files"},
                             {"tools", "Try files.save", "save"},
                             {"tools", "card.garden", "viewer"},
                             {"tools", "Try busy.panel", "busy", 1.2},
                             {"buttons", "Language menu", "languages"}}) {
      Stage stage(StartQuelt, std::string(Gallery::SceneName));
      for (const char* file :
           {"../Music/", "../Pictures/", "Exercises/", "First aid/", "Chemistry lab.glb", "Evacuation plan.pdf",
            "Handbook.pdf", "Welcome.mp4", "Bell.wav", "Notes of the last session.txt", "Quelt.csv"}) {
        std::string path = Files::Data() + "/home/Documents/" + file;
        // A name that ends in a slash gets a file "x" inside, so that the folder comes to exist.
        // The size follows from the last letter, which makes it differ between kinds: "glb" gives
        // 98 * 1234 = 120932 bytes, "pdf" 125868.
        Files::Write(path.ends_with('/') ? path + "x" : path,
                     std::string(static_cast<size_t>(path.back()) * 1234, ' '));
      }
      // Points the home folder at the one just filled, replacing the real one, so the file windows
      // show the same names on every machine.
      setenv("HOME", (Files::Data() + "/home").c_str(), 1);
      Picture::SetSize({1920, 1080});
      QueltLoc::SetLanguage(language);
      stage.Run(0.2);
      stage.Find("Gallery").Get<Gallery>()->Open(shot.page);
      stage.Run(0.3);
      // What is to be pressed may lie further down the page, so it is scrolled into view before
      // the click.
      stage.Find("Sheet").Get<ScrollView>()->Show(stage.Find(shot.press).Need<Box>(), 20);
      stage.Run(0.2);
      stage.Click(shot.press);
      stage.Run(shot.wait);
      Save(std::string("open-") + shot.name + "-" + language + ".png");
    }
  }
}
