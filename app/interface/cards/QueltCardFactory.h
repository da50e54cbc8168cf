#pragma once
#include "app/interface/widgets/QueltButton.h"

namespace Quelt::UI {

// The parts of a catalogue card. Its page fills and paints the parts, and hides those it has no use for.
struct QueltCardParts {
  Ref<Box> body, track;
  Ref<Image> plate, edge, mat, picture, art, badge, badgeMark, trackFill, statusMark, flag, folderArt, folderMark;
  Ref<QueltButton> add, more;
  Ref<Label> title, status;
};

class QueltCardView final : public Component, public QueltCardParts {};

// Builds the tile in which catalogues show one item: a picture, a name, a line about its state and two buttons.
// Lengths are those of scale 1.
class QueltCardFactory {
 public:
  static constexpr float CellWidth = 232, CellHeight = 224, PictureHeight = 150, Inset = 8;

  // Tablets have large cards where there are few. Each is so much higher for each unit that it is wider.
  static float Growth();

  // None without a theme. The tips are keys of what explains its buttons.
  static QueltCardView* Build(Node& parent, const QueltTheme* theme, float scale, std::string_view addTip,
                              std::string_view moreTip);

  // ---- pieces, for cards and the pages around them
  static void Shadow(Node& body, const QueltTheme& theme, float scale);
  static Image& Fill(Node& parent, std::string name, const Color& color, float radius, float scale);
  static Image& Plain(Image& image);  // the theme no longer paints it
  static void Centre(Box& box, Vector2 offset = {});
  static QueltButton& Corner(Node& mat, float scale, std::string_view tipKey);
  static Label& Words(Label& text, float size, float scale, const Color* color = nullptr);
  static void Weight(Label& text, const Font* font) {
    if (font) text.SetFont(*font);
  }
  static void Rounded(Image& image, float radius, float scale);
  static QueltButton& Button(Node& parent, std::string name, std::string_view labelKey, std::string_view icon,
                             ButtonVariant variant, float scale, float height, float fontSize);
  static QueltButton& IconButton(Node& parent, std::string name, std::string_view icon, float side,
                                 std::string_view tipKey, float scale);
};

}  // namespace Quelt::UI
