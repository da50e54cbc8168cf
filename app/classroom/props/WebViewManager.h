#pragma once
#include "app/classroom/props/WebViewData.h"
#include "engine/interface/controls/TextField.h"

// The address field below a web screen: what one types there, everybody sees on it, also who comes later.
class WebViewManager final : public Component {
 public:
  Ref<TextField> searchField;
  Ref<WebViewData> webViewPrefab;

  static WebViewManager& Build(WebViewData& screen, Vector2 size);  // below a screen this large
  void OnSubmitSearch();
  void OnSubmitSearch(const std::string& typed);
  void OnFrame() override;

 private:
  bool ShowsPlace() const;            // and not what somebody has typed
  std::optional<std::string> shown_;  // the address
  bool typing_ = false;
};
