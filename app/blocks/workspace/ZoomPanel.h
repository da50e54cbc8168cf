#pragma once
class Workspace;

// The buttons that zoom the page and fit it into the view.
struct ZoomPanel {
  static void Build(const Workspace& workspace);
  static float Height();
  static constexpr float Pad = 8, Between = 5;  // around and between its buttons
};
