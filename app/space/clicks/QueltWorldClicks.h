#pragma once

// Clicks on things in the world count only while nothing covers it: a film in a window, a quiz, the loading cover.
class QueltWorldClicks {
 public:
  static bool Blocked();
  // What covers the world says so before the first scene: `QueltWorldClicks::BlockedBy(&FilmWindow::IsOpen)`.
  static void BlockedBy(bool (*covers)());
};
