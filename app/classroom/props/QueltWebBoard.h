#pragma once
#include "engine/web/WebPage.h"

// Lets people who stand before a web page in the space open it over the whole screen. In a headset they step closer.
class QueltWebBoard final : public Component {
 public:
  float reach = 6;      // metres
  std::string initial;  // an address for as long as the page has none

  static QueltWebBoard& Adopt(WebPage& page);
  std::string Url() const;  // empty: there is nothing to open
  Bounds Area() const;      // of the screen in the space
  static bool CanPressNow();
  void Grow();
  void OnCreate() override { page_ = node().Get<WebPage>(); }
  void OnFrame() override;

 private:
  Ref<WebPage> page_;
  double nextLook_ = 0;
};
