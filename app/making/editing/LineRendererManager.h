#pragma once
#include "app/network/NetView.h"
#include "base/Only.h"
#include "engine/render/LineRenderer.h"

// Shows everybody in the room what somebody is editing: a line from that person to the thing.
class LineRendererManager final : public Component {
 public:
  static constexpr std::string_view DrawLine = "RPC_DrawLine";
  static inline Only<LineRendererManager> Instance;  // the first one
  Ref<NetView> myView;
  Ref<LineRenderer> lr;
  Ref<Node> a, b;           // where the line begins and ends
  bool useDefault = false;  // it begins at the `a` that was set
  bool drawRenderer = false;

  // For the thing with this number; others hear it through the view: `view.Keep(DrawLine, number, true)`.
  void RPC_DrawLine(int32_t target, bool draw);

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Show(bool shown);
};
