#include <SDL.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "app/Options.h"
#include "app/QueltLogPolicy.h"
#include "app/Start.h"
#include "app/backend/client/Online.h"
#include "app/gallery/Gallery.h"
#include "app/home/LocalService.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/Letterbox.h"
#include "app/links/headset/HubProgram.h"
#include "app/links/headset/PlayedHub.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/making/sharing/LinkHandoff.h"
#include "app/making/sharing/LinkScheme.h"
#include "app/people/arriving/Strollers.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/data/Files.h"
#include "engine/device/Device.h"
#include "engine/device/WindowCover.h"
#include "engine/headset/OpenXrHeadset.h"
#include "engine/headset/SimulatedHeadset.h"
#include "engine/input/SdlSource.h"
#include "engine/scene/Application.h"
#include "engine/scene/Pace.h"
#include "engine/scene/Screen.h"
#include "engine/sound/SoundSource.h"

namespace {

// Hears what the window says beside input: that it is closed, covered or put away, and that its picture is lost.
struct WindowKeeper : Object {
  bool lostPicture = false;  // the window must be filled again
  bool putAway = false;
  WindowCover cover{Device::Window()};
  void Hear(const SDL_Event& event) {
    Application& application = Application::Now();
    if (event.type == SDL_QUIT) application.AskToClose();
    if (event.type == SDL_APP_LOWMEMORY) application.lowMemory();
    if (event.type != SDL_WINDOWEVENT) return;
    switch (event.window.event) {
      case SDL_WINDOWEVENT_FOCUS_GAINED: return application.SetFocused(true);
      case SDL_WINDOWEVENT_FOCUS_LOST: return application.SetFocused(false);
      case SDL_WINDOWEVENT_MINIMIZED:
      case SDL_WINDOWEVENT_HIDDEN: putAway = true; return;
      case SDL_WINDOWEVENT_RESTORED:
      case SDL_WINDOWEVENT_SHOWN:
      case SDL_WINDOWEVENT_EXPOSED:
        putAway = false;
        lostPicture = true;
        return;
    }
  }
  void Look() {
    const bool seen = !putAway && !cover.Hidden();
    lostPicture |= seen && !std::exchange(Application::Now().seen, seen);
  }
  void Fit() {
    int width, height;
    SDL_GL_GetDrawableSize(Device::Window(), &width, &height);
    Vector2 size{static_cast<float>(width), static_cast<float>(height)};
    const auto ordered = DeviceManager::Ordered;  // known before the program decides
    const bool desktop = ordered == DeviceManager::AUTO || ordered == DeviceManager::PC;
    if (desktop && DeviceManager::IsDesktop()) size = Letterbox::Inside(size);
    if (size == Screen::Size() || width < 1 || height < 1) return;
    float dpi = 96;
    SDL_GetDisplayDPI(std::max(SDL_GetWindowDisplayIndex(Device::Window()), 0), nullptr, &dpi, nullptr);
    constexpr float PhoneInches = 2.7f;  // how high one is that lies on its side: a window plays it enlarged
    if (ordered == DeviceManager::MOBILE) dpi = std::max(dpi, size.y / PhoneInches);
    Screen::Set(size, dpi);
    Device::SetScreenSize(static_cast<int>(size.x), static_cast<int>(size.y));
  }
};

double ScreenRate() {
  SDL_DisplayMode mode;
  int display = std::max(SDL_GetWindowDisplayIndex(Device::Window()), 0);
  return SDL_GetCurrentDisplayMode(display, &mode) == 0 && mode.refresh_rate > 0 ? mode.refresh_rate : 60;
}

// A larger one where the screen has room for it. Answers false on a small screen, which the window should fill.
bool ChooseWindow(Options& options) {
  constexpr float Most = 0.9f;  // of the desktop: its edges and titles stay in view
  options.width = 1280;
  options.height = 720;
  SDL_Rect room;
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0 || SDL_GetDisplayUsableBounds(0, &room) != 0) return true;
  bool fits = false;
  for (auto [width, height] : {std::pair(1280, 720), std::pair(1600, 900), std::pair(1920, 1080)}) {
    if (static_cast<float>(width) > Most * static_cast<float>(room.w)) break;
    if (static_cast<float>(height) > Most * static_cast<float>(room.h)) break;
    options.width = width;
    options.height = height;
    fits = true;
  }
  return fits;
}

// The sign of the brand for titles and lists of windows: a ring around a door.
void ShowIcon() {
  constexpr int Size = 64;
  std::vector<uint8_t> pixels;
  for (int y = 0; y < Size; ++y) {
    for (int x = 0; x < Size; ++x) {
      const Vector2 at{static_cast<float>(x) - 31.5f, static_cast<float>(y) - 31.5f};
      const float away = at.Length();
      const float arch = at.y < -1 ? (at - Vector2{0, -1}).Length() - 11 : std::max(std::abs(at.x) - 11, at.y - 12);
      const float ring = std::abs(away - 27) - 4.5f;
      auto cover = [](float outside) { return Clamp01(0.5f - outside); };
      Color color = Lerp(Color{0.12f, 0.16f, 0.21f, 1}, Color{1, 1, 1, 1}, cover(arch));
      color = Lerp(color, Color{0.13f, 0.83f, 0.93f, 1}, cover(ring)).WithAlpha(cover(away - 31.5f));
      for (float part : {color.r, color.g, color.b, color.a}) pixels.push_back(static_cast<uint8_t>(part * 255));
    }
  }
  SDL_Surface* icon =
      SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), Size, Size, 32, Size * 4, SDL_PIXELFORMAT_RGBA32);
  SDL_SetWindowIcon(Device::Window(), icon);
  SDL_FreeSurface(icon);
}

int Complain(const std::string& line) {
  std::fprintf(stderr, "%s\n", line.c_str());
  return 1;
}

}  // namespace

int main(int count, char** words) {
  Options options;
  if (std::string wrong = options.Read(count, words); !wrong.empty()) return Complain(wrong + "\n" + Options::Usage);
  if (options.help) {
    std::fputs(Options::Usage, stdout);
    return 0;
  }
  QueltLogPolicy::Apply(options.link);
  std::string serviceFolder = Files::Data() + "/service";  // all profiles share it
  Files::UseProfile(options.profile);
  if (options.hub) return HubProgram::Run();
  if (!options.link.empty() && LinkHandoff::GiveAway(options.link)) return 0;
  if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY") && !std::getenv("SDL_VIDEODRIVER")) {
    return Complain("There is no display here; ./pictures draws every screen into out/pictures instead.");
  }
  bool phone = options.device == "phone", fits = true;
  // Asked before the window opens: a runtime may take pictures only from one kind of it.
  std::unique_ptr<OpenXrHeadset> real = options.device == "headset" ? OpenXrHeadset::Find() : nullptr;
  if (real && real->WantsGlx()) setenv("SDL_VIDEO_X11_FORCE_EGL", "0", 1);
  if (!options.width && phone) {
    options.width = 1200;
    options.height = 540;
  } else if (!options.width) {
    fits = ChooseWindow(options);
  }
  if (!Device::OpenWindow("Quelt", options.width, options.height)) return Complain("The window could not be opened.");
  ShowIcon();
  if (!fits) SDL_MaximizeWindow(Device::Window());
  Device::SetTarget(Device::Screen());
  Device::Clear(Quelt::UI::QueltTheme::Palette().background);  // until the first screen is there
  Device::Present();
  if (real && !real->Begin()) real.reset();

  LocalService service;
  if (options.backend.empty()) {
    if (std::string wrong = service.Join(serviceFolder); !wrong.empty()) return Complain(wrong);
    Online::Use({service.address(), service.Certificate(), true});
    std::printf("The local service listens at %s\n", service.address().c_str());
    std::fflush(stdout);
  } else {
    Online::Use({options.backend});
  }

  SimulatedHeadset simulated;
  const bool worn = options.device == "headset", played = worn && !real;
  if (worn) Headset::SetDevice(real ? static_cast<HeadsetDevice*>(real.get()) : &simulated);
  std::optional<PlayedHub> hub;
  if (worn) hub.emplace();
  DeviceManager::Ordered = DeviceManager::Parse(options.device).value_or(DeviceManager::AUTO);
  auto keeper = Make<WindowKeeper>();
  keeper->Fit();
  Strollers::Wanted = options.guests;
  Program program(StartQuelt, options.gallery ? std::string(Quelt::UI::Gallery::SceneName) : "StartScene");
  Surroundings::Prepare("studio").Forget();  // its light takes a moment the first time; people sign in meanwhile
  LinkHandoff::Watch();
  std::error_code unknown;
  LinkScheme::Register(std::filesystem::read_symlink("/proc/self/exe", unknown));
  if (!options.link.empty()) DeepLinkRouter::Submit(options.link);
  SdlSource devices(Device::Window());
  devices.other.Listen(keeper.Get(), &WindowKeeper::Hear);
  Input::SetSource(&devices);
  Input::SetMouseTouches(phone);
  Sounds::OpenDevice();
  Pace pace(ScreenRate());
  auto before = std::chrono::steady_clock::now();
  while (!Application::Now().quitting) {
    auto now = std::chrono::steady_clock::now();
    const bool paced = real && real->Wait();
    if (played) simulated.PlayWithMouseAndKeys(Quelt::Editing::EditTypingFocus::Active());
    program.Frame(std::chrono::duration<double>(now - std::exchange(before, now)).count());
    keeper->Fit();
    keeper->Look();
    bool news = Device::Present(std::exchange(keeper->lostPicture, false));
    if (!paced) pace.Rest(news, [&](double seconds) { devices.Wait(seconds); });
  }
  Headset::SetDevice(nullptr);
  Input::SetSource(nullptr);
  return 0;
}
