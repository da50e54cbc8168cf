#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Label.h"

// Makes the web addresses in a label links that open in the browser. Other links are told to whoever listens.
class LabelLinkHandler final : public Component, public ClickHandler {
 public:
  static inline PerRun<Event<const std::string&>> ClickedOnLink;  // with the words of the link
  void UpdateLinks();                                             // after each change of the text
  void OnCreate() override { UpdateLinks(); }
  void OnPointerClick(PointerEvent& event) override;
};
