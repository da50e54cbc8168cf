#include "app/links/headset/HubProgram.h"

#include <cstdlib>
#include <filesystem>

#include "app/interface/kit/QueltLoc.h"
#include "app/links/headset/HubKeys.h"
#include "app/links/headset/WatchWindow.h"
#include "base/Credentials.h"
#include "base/Files.h"
#include "base/Settings.h"
#include "base/Workers.h"
#include "headsets/trainer/HubTerminal.h"

using namespace Quelt::HeadsetHub;

int HubProgram::Run() {
  Credentials::Prepare();
  const HubKeys keys("trainer");
  const char* account = std::getenv("USER");
  const std::string folder = Files::Data() + "/headsets";
  std::error_code known;
  std::filesystem::create_directories(folder, known);
  auto group = Make<HeadsetGroup>(HeadsetGroup::Setup{
      .id = keys.Id(),
      .name = Settings::Text("username", account ? account : ""),
      .keys = keys.All(),
      .keep = [&keys](const std::string& headset, const std::string& key) { keys.Keep(headset, key); },
      .bridge = AdbServer(),
      .reportFile = folder + "/headsets.csv"});
  WatchWindow window;
  auto terminal = Make<HubTerminal>(
      *group, HubTerminal::Outside{
                  .show = [&](const VideoPicture& picture, const std::string& title) { window.Show(picture, title); },
                  .closed = [&] { return window.Closed(); },
                  .words = [](const std::string& key) { return Quelt::UI::QueltLoc::Get(key); },
                  .folder = folder});
  terminal->Run();
  terminal = nullptr;
  group = nullptr;
  Workers::Finish();
  return 0;
}
