#include "engine/Start.h"
#include "engine/device/Device.h"
#include "engine/device/RenderTarget.h"
#include "engine/files/Pixels.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "engine/web/WebPage.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/HiddenDisplay.h"

namespace {

// A page as a picture in a bare scene.
struct Reader {
  HiddenDisplay display;
  Program program{StartEngine, ""};
  Node& node = Scenes::Active().Add("Page");
  WebPage* page = nullptr;

  bool Open(const std::string& address) {
    page = &node.Add<WebPage>();
    page->SetSize(1280, 800);
    page->Open(address);
    return Until([&] { return page->picture() && !page->loading(); });
  }
  bool Until(const std::function<bool()>& holds) {
    for (int i = 0; i < 10000; ++i) {
      if (holds()) return true;
      program.Frame(1.0 / 60);
      usleep(1000);
    }
    return false;
  }
};

}  // namespace

// From opening a page to its first picture, with all that has to start for it.
MEASURE("web.open", "ms") {
  Reader reader;
  return 1000 * Quickest(5, [&] {
           if (!reader.Open("data:text/html,<h1>Good morning</h1>")) std::abort();
           DestroyNow(*reader.page);
         });
}

// What a page of 1280 x 800 that moves all over adds to a frame: taking its picture over.
MEASURE("web.frame", "ms") {
  Reader reader;
  if (!reader.Open(
          "data:text/html,<style>@keyframes a{to{background:red}}body{animation:a .5s infinite alternate}</style>"))
    return 1e9;
  double sum = 0;
  int pictures = 0;
  for (int i = 0; i < 400; ++i) {
    const uint64_t before = Device::Changes();
    const auto began = std::chrono::steady_clock::now();
    reader.page->OnFrame();
    const double took = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - began).count();
    if (Device::Changes() != before) {
      sum += took;
      ++pictures;
    }
    usleep(8000);
  }
  std::fprintf(stderr, "%d pictures in 3.2 s\n", pictures);
  return pictures > 0 ? sum / pictures : 1e9;
}
