#pragma once
#include "app/classroom/props/WebViewData.h"
#include "engine/interface/controls/TextField.h"

// The address field below a web screen: what one types there, everybody sees on it, also who comes later.
class WebViewManager final : public Component {
 public:
  Ref<TextField> searchField;
  Ref<WebViewData> webViewPrefab;

  static WebViewManager& Build(WebViewData& screen, Vector2 size);  // below a screen this large
  void OnSubmitSearch() { OnSubmitSearch(searchField->text()); }
  void OnSubmitSearch(const std::string& typed);
  void OnFrame() override;

 private:
  std::optional<std::string> shown_;
};
