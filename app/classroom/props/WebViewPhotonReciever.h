#pragma once
#include "app/classroom/props/WebViewData.h"
#include "app/interface/panels/CreatorModal.h"
#include "base/Only.h"
#include "engine/interface/controls/TextField.h"
#include "engine/web/PageView.h"

namespace Quelt::UI {
class QueltButton;
}

// Lets people open a page in the room and show it on one of its screens: the others follow wherever they go with it.
class webViewPhotonReciever final : public Component {
 public:
  static inline Only<webViewPhotonReciever> Instance;
  static constexpr std::string_view SearchKey = "QUELT.Web.Search", Search = "https://www.ecosia.org";

  std::vector<Ref<WebViewData>> screen;
  bool isSharing = false;
  int curentSharedScreenID = -1;

  void startSharing(int screenID);
  void stopSharing(int screenID = -1);
  void onClickSearch();
  static std::string AddressFor(std::string_view typed);  // of a page, or of a search for it

  void ShowCurrentWebView();  // opens and closes the window with the page
  bool IsShown() const { return window_ && window_->IsShown(); }
  WebPage& canvasWebView() const { return *page_; }

  static void AddScreens(Node& room, std::string space);  // where its plan has boards
  void OnCreate() override;
  void OnFrame() override;

 private:
  Task<> Place(std::string space);
  int NearestScreen() const;  // that nobody else uses, if there is one
  void Build();
  void Resume(int screenID, const std::string& link);
  void Moved();
  void Failed(std::string why);
  void ShowState();
  Ref<WebPage> page_;
  Own<Quelt::Creator::CreatorModal> window_;
  Ref<TextField> searchBar_;
  Ref<Quelt::UI::QueltButton> share_;
  Ref<Label> notice_;
};
