#pragma once
class Workspace;

// The buttons that zoom the page and fit it into the view.
struct ZoomPanel {
  static void Build(const Workspace& workspace);
};
