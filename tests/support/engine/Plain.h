#pragma once
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

// Builds controls with a plain look of their own, for tests and pictures of the engine alone.
class Plain {
 public:
  struct Look {
    Color ground, surface, border, text, muted, accent, onAccent;
  };
  static const Look Light, Dark;
  explicit Plain(const Look& look = Dark) : look_(look) {}

  // Filled with the ground's colour, with a tester for the pointer.
  static Canvas& AddCanvas(std::string name = "Canvas");
  Image& Panel(Node& parent, std::string name, const Color& color, float radius) const;
  Image& Outline(Node& parent, float radius) const;
  Label& Words(Node& parent, std::string name, std::string_view text, float size = 16) const;

  Button& AddButton(Node& parent, std::string name, std::string_view text) const;
  Toggle& AddToggle(Node& parent, std::string name, std::string_view text) const;
  Slider& AddSlider(Node& parent, std::string name, float value) const;
  Scrollbar& AddScrollbar(Node& parent) const;
  ScrollView& AddList(Node& parent, std::string name) const;  // its content is a column
  TextField& AddField(Node& parent, std::string name, std::string_view placeholder) const;
  DropDown& AddDropDown(Node& parent, std::string name, const std::vector<std::string>& options) const;

 private:
  const Look& look_;
};
