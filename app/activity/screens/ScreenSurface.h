#pragma once
#include "app/activity/screens/ScreenFace.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/people/pointing/Readable.h"
#include "base/Task.h"
#include "engine/interface/canvas/Box.h"
#include "engine/scene/Component.h"

class Image;
class Label;

namespace Quelt::Creator {

class ScreenFilm;

// The glass of a screen, with what it shows: lines and their live values, a ranked list, or pictures and films one
// after the other. A unit of its canvas is a millimetre.
class ScreenSurface final : public Component, public Readable {
 public:
  static constexpr float Unit = 0.001f;
  static constexpr double RefreshSeconds = 0.4;
  static constexpr double TryAgain = 20;  // seconds after a picture that didn't come

  // On a picture it hides that, also seen from the side. Elsewhere, whatever is nearer is drawn over it.
  static ScreenSurface& Make(bool onPicture);
  void PlaceOn(const ScreenFace& face);
  // Builds only what is new: a film goes on while the screen itself changes. Anew: it begins again in any case.
  void Show(const ScreenBlock& look, const ScreenContent& content, bool anew = false);
  void Refresh();  // whatever may read otherwise by now

  const std::string& link() const { return link_; }  // of the picture or film that is shown
  Image* picture() const { return picture_.Get(); }  // none before it is there
  Box& box() const { return node().Need<Box>(); }

  static Color Background(std::string_view style);
  static Color Ink(std::string_view style, bool muted = false);
  float Height(std::string_view size) const;  // of letters, in units

  std::optional<Readable::Words> ToRead() const override;
  void OnLateFrame() override;

 private:
  void Build();
  void Arrange();  // texts and lists fill the glass, whatever its size
  Label& Words(Node& parent, float size, bool muted);
  void BuildLines();
  void BuildList();
  void BuildRow(size_t index, float top, float high, float size);
  void RefreshLines();
  void FitLines();
  Vector2 FilledByLines() const;  // of the glass
  void RefreshList();
  void Draw(const std::string& link);
  Task<> Load(std::string link, Ref<Image> into, Ref<Image> missing);

  ScreenBlock look_;
  ScreenContent content_;
  bool built_ = false;
  Ref<Image> back_;
  Ref<Box> area_;
  double nextRefresh_ = 0;

  struct Line {
    Ref<Label> label;
    float size = 0;                   // of letters that have room
    std::vector<std::string> values;  // as it shows them
  };
  std::vector<Line> lines_;
  std::string language_;

  struct Row {
    Ref<Node> mine;
    Ref<Label> left, right;
  };
  std::vector<Row> rows_;
  Ref<Label> heading_, empty_;
  ScreenLists::Rows listed_;
  int listedAt_ = -1;  // the change of the room that the list shows

  size_t at_ = 0;  // the picture
  double drawnAt_ = 0, tryAgainAt_ = 0;
  std::string link_;
  Ref<Image> picture_;
  Ref<ScreenFilm> film_;
};

}  // namespace Quelt::Creator
