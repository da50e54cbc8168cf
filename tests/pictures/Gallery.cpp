#include "app/interface/gallery/Gallery.h"

#include "app/Start.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/interface/Screen.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/render/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

void Save(const std::string& name) {
  Device::SetTarget(Device::Screen());
  Device::Clear(Color{0, 0, 0, 1});
  DrawOverlays();
  Device::Read(Device::Screen()).SavePng(Picture::Path(name));
}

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
      Screen::Set(screen.size);
      Device::SetScreenSize(static_cast<int>(screen.size.x), static_cast<int>(screen.size.y));
      QueltLoc::SetLanguage(language);
      stage.Add("Device").Add<DeviceManager>([&](DeviceManager& made) { made.myDevice = screen.device; });
      Gallery::BuildScene(Scenes::Active());
      stage.Run(0.2);
      ScrollView& sheet = *stage.Find("Sheet").Get<ScrollView>();
      for (const Gallery::Page& page : Gallery::Pages()) {
        stage.Find("Gallery").Get<Gallery>()->Open(page.name);
        stage.Run(0.4);
        float hidden = sheet.Overflow().y, shown = sheet.viewport()->height() - 80;
        for (int part = 0; part == 0 || static_cast<float>(part - 1) * shown < hidden; ++part) {
          sheet.SetPosition({0, 1 - std::min(static_cast<float>(part) * shown / std::max(hidden, 1.0f), 1.0f)});
          stage.Run(0.1);
          Save("gallery-" + std::string(screen.name) + "-" + language + "-" + std::string(page.name) + "-" + std::to_string(part + 1) + ".png");
        }
      }
    }
  }
}
