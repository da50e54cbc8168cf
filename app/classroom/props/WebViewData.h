#pragma once
#include "app/network/NetView.h"
#include "app/space/nodes/ElementText.h"
#include "engine/render/Renderer.h"
#include "engine/web/WebPage.h"

// A screen on a wall that shows a web page to the whole room: one that somebody has set for all, or the page of whoever
// shares their own there. The room keeps the last word about each screen;
// it counts as long as the one who said it is here, by their account.
class WebViewData final : public Component {
 public:
  static constexpr std::string_view Call = "OnChangeLinkForOthers", CallForAll = "RPC_ChangeWebViewURL";
  static constexpr float SeenFrom = 14;  // metres: beyond, nobody can read it
  static WebViewData& Build(Node& parent, int number, int32_t view, Vector2 size);
  static float WordsGrowth();  // of what stands above and below it: on phones, its usual letters are a millimetre high

  bool screenInUse() const { return !owner_.empty(); }
  const std::string& ownerName() const { return ownerName_; }
  bool Mine() const;
  const WebPage& page() const { return *screenWebView_; }
  void SetForAll(const std::string& link);           // stays when they leave; the last one counts
  void Tell(const std::string& link, bool sharing);  // an empty link with `sharing` false: it is free again

  static bool IsWebAddress(std::string_view link);
  Event<> refused;                    // the person here wanted it, but somebody else was first
  Event<const std::string&> resumed;  // the person here has come back, and shared this page before
  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnChangeLinkForOthers(const std::string& newLink, int32_t screenID, bool startedSharing, const std::string& user,
                             const SentBy& by);
  void RPC_ChangeWebViewURL(const std::string& link, const SentBy& by);
  void Answer(const std::string& other, bool shares, uint64_t at);
  void BeginSession();
  void Show(const std::string& link);
  void Free();
  void SayWhose();
  void Say(const std::string& words);
  void OnLeft(RoomPlayer& player);
  void ShowPicture();

  int number_ = 0;
  Ref<WebPage> screenWebView_;
  Ref<ElementText> screenUser_;
  Ref<MeshRenderer> picture_, plate_;
  std::string owner_, ownerName_, link_;  // an account; as others see them
  std::string forAll_;                    // shown while nobody shares theirs
  bool byLearner_ = false;                // who is known to have set that
  double nextLook_ = 0;
  uint64_t cameAt_ = 0;   // by the room's clock
  std::string answered_;  // an account
  uint64_t answeredAt_ = 0;
};
