// Plays the program that shows web pages, where tests have no display. Its pages are of one colour, which their address
// names; they say what is done to them.
#include <poll.h>

#include <cstdlib>

#include "engine/web/PageHost.h"

int main() {
  PageHost host;
  int width = 0, height = 0;
  uint32_t colour = 0xffffffff;
  const auto draw = [&] {
    auto* pixels = reinterpret_cast<uint32_t*>(host.pixels());
    for (int i = 0; i < width * height; ++i) pixels[i] = colour;
    host.Show(width, height, 0, 0, width, height);
  };
  while (!host.over()) {
    pollfd input{host.descriptor(), POLLIN, 0};
    poll(&input, 1, -1);
    for (const Json& command : host.Hear()) {
      const std::string what = command.value("do", "");
      if (what == "size") {
        width = command["width"];
        height = command["height"];
        draw();
      } else if (what == "open") {
        const std::string address = command["address"];
        if (address.find("crash") != std::string::npos) std::abort();
        if (address.find("missing") != std::string::npos) {
          host.Tell({{"failed", "there is no such page"}});
          continue;
        }
        colour = address.find("red") != std::string::npos ? 0xff0000ff : 0xff00c000;
        host.Tell({{"address", address}, {"title", "Page"}, {"loading", true}});
        draw();
        host.Tell({{"loading", false}});
      } else if (what == "run") {  // the page says that, or as if somebody followed a link
        const std::string script = command["script"];
        host.Tell({{script.starts_with('{') ? "message" : "address", script}});
      } else if (what == "sound") {
        host.Tell({{"message", command["on"] ? "heard" : "silent"}});
      } else if (what == "press" || what == "touch" || what == "type" || what == "key" || what == "scroll") {
        host.Tell({{"message", WriteJson(command)}});
      }
    }
  }
  return 0;
}
