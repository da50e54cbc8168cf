#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/web/PageView.h"

// The window in which people make their avatar: a page of the backend, over the whole screen. Where no page can be
// shown, it opens in the system's browser. Whatever was made there is worn as soon as the backend knows it.
class QueltAvatarStudio final : public Component {
 public:
  static constexpr int SortingOrder = 28500;
  static constexpr float WidthShare = 0.94f, HeightShare = 0.92f, HeadHeight = 60, PageInset = 12;
  static constexpr double ExportedWaitSeconds = 25, ClosedWaitSeconds = 6, StartSeconds = 12;

  // Shows the avatar that one wears now on a plate. Said by who can draw it.
  static inline PerRun<void (*)(Node& plate)> ShowWorn{nullptr};

  static bool IsOpen() { return static_cast<bool>(live); }
  static void Open();
  void Close();

  void OnFrame() override;
  void OnDisable() override;

 private:
  struct Offer {
    bool busy = false, retry = false, finish = false;
  };
  void Build();
  void Head(Node& card);
  void Body(Node& card);
  void BuildStatus();
  void Begin();
  void Retry();
  void Show(const std::string& link);
  void OnLoaded();
  void Heard(const std::string& json);
  void Failed(const std::string& why);
  void ShowInBrowser(const std::string& link);
  void Reopen();
  void Say(std::string_view key, Offer offer);
  void Fit(bool page);  // as large as a page, or as a few words
  void Hush();
  void DropWebView();
  static void LookForNewAvatar(const std::string& before, double seconds, bool saved);

  static inline Only<QueltAvatarStudio> live;
  static inline PerRun<bool> watching{false};  // also after the window has gone
  Ref<Box> card_;
  Ref<Node> page_, statusRow_, spinner_, elsewhere_;
  Ref<Label> status_;
  Ref<Quelt::UI::QueltButton> retry_, reopen_, finish_;
  Ref<WebPage> web_;
  Ref<Node> view_;
  std::string browserUrl_, before_;
  double startedAt_ = 0;  // the page on its way; 0: none
  bool exported_ = false, closing_ = false;
};
