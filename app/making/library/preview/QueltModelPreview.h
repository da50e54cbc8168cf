#pragma once
#include "app/making/library/preview/QueltPreviewStage.h"
#include "base/Only.h"
#include "engine/interface/controls/DropDown.h"

class QueltPreviewModelStage;

// The window that shows one thing large, whatever kind it is, before it is used: it can be turned, enlarged, played or
// leafed through, and up to two buttons do something with it.
class QueltModelPreview final : public Component {
 public:
  static constexpr int Order = 30400;
  static constexpr float WidthShare = 0.56f, HeightShare = 0.76f;
  static constexpr float HeadHeight = 54, BarHeight = 46, FootHeight = 62, FootGap = 20;
  static inline Only<QueltModelPreview> live;

  static bool CanPreview(const std::string& link);  // a model, which has to be on this device
  static bool CanPreview(QueltPreviewRequest::Kind kind, const std::string& link);
  static void Open(const QueltPreviewRequest& request);  // nothing happens where it can't be shown
  static void Close();

  void Toggle();
  void Scrubbed(float value);
  void Held(bool held);
  void Recentre() { stage_->Recentre(); }
  void Drag(Vector2 by) { stage_->Drag(by); }
  void Closer(float by) { stage_->Zoom(by); }
  QueltPreviewStage* Stage() const { return stage_.Get(); }

  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void Build();
  void BuildHead(Node& card);
  void BuildAbout(Node& card, float width);
  Box& BuildStage(Node& card);
  void BuildTransport(Node& card);
  void BuildTour(Node& card);
  void BuildFoot(Node& card);
  void BuildAction(Node& foot, const Action<>& act, std::string_view key, std::string_view icon, bool main);
  void Dress();
  void DressHint();
  void DressTour();

  Own<QueltPreviewStage> stage_;
  Ref<QueltPreviewModelStage> model_;
  QueltPreviewRequest item_;

  Ref<Label> facts_, hint_, clock_;
  Ref<Quelt::UI::QueltButton> play_, smooth_, act_;
  Ref<Node> bar_, divider_, rounds_, roundsDivider_;
  Ref<Slider> scrub_;
  Ref<DropDown> picker_, spots_;
  std::vector<std::string> choices_, views_;
  bool scrubbing_ = false;
};
