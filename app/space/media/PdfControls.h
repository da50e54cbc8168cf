#pragma once
#include "app/interface/widgets/QueltButton.h"

class QueltPdfBoard;

// The pill under a document: back, where one is, and on.
class PdfControls final : public Component {
 public:
  static constexpr float Width = 420, Height = 84, Share = 0.34f;  // of the page's longer side

  static PdfControls& Build(QueltPdfBoard& board);
  void Show(const QueltPdfBoard& board);  // as the board stands now

  // What turns the pages of all that one reads.
  static constexpr std::string_view Sign(bool forward) { return forward ? "chevron_right" : "chevron_left"; }
  // An arrow that turns a page with each press, however quickly.
  static Quelt::UI::QueltButton& Arrow(Node& row, bool forward, float side, float picture);

 private:
  void Place(const QueltPdfBoard& board);
  Ref<Quelt::UI::QueltButton> back_, next_;
  Ref<Label> counter_;
};
