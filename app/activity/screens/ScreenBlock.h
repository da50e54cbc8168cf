#pragma once
#include <array>

#include "app/interface/kit/LocText.h"

namespace Quelt::Creator {

struct ScreenLine {
  static constexpr const char *Small = "s", *Medium = "m", *Large = "l";
  static constexpr std::array Sizes{Small, Medium, Large};
  std::string size = Medium;
  LocText text;                     // "Inside: {1} of {2}"
  std::vector<std::string> values;  // what stands for {1}, {2} and so on: see ScreenValues
  FIELDS(size, text, values)
  bool operator==(const ScreenLine&) const = default;

  void AddValue(const std::string& token, const std::string& language);
  void RemoveValue(size_t index);
};

// The contents of a screen: lines of text, pictures and films one after the other, or a ranked list.
struct ScreenContent {
  static constexpr const char *Text = "text", *Pictures = "pictures", *List = "list";
  static constexpr std::array Kinds{Text, Pictures, List};
  std::string kind = Text;
  std::vector<ScreenLine> lines;
  std::vector<std::string> pictures;          // links
  float every = 0;                            // seconds for each picture; 0: only one is shown
  int at = -1;                                // the picture to stay with
  std::optional<std::string> source, target;  // of the list: see ScreenLists
  int top = 5;                                // rows
  LocText title;
  FIELDS(kind, lines, pictures, every, at, source, target, top, title)
  bool operator==(const ScreenContent&) const = default;

  size_t First() const {  // the picture with which it begins
    return at >= 0 && static_cast<size_t>(at) < pictures.size() ? static_cast<size_t>(at) : 0;
  }
  bool Changes() const { return kind == Pictures && every > 0 && at < 0 && pictures.size() > 1; }
  int Rows() const { return std::clamp(top, 1, 20); }

  static bool IsFilm(std::string_view link);
  static ScreenContent OfText(std::string_view text);  // the first line large; "\n" typed as two letters breaks it too
  static ScreenContent OfPicture(const std::string& link);
};

// What makes one face of a thing a screen.
struct ScreenBlock {
  static constexpr const char *Auto = "auto", *Front = "front", *Back = "back", *Left = "left", *Right = "right",
                              *Top = "top";
  static constexpr std::array Faces{Auto, Front, Back, Left, Right, Top};
  static constexpr const char *Dark = "dark", *Paper = "paper", *Scene = "scene";
  static constexpr std::array Styles{Dark, Paper, Scene};
  static constexpr const char *Viewer = "viewer", *Room = "room";
  std::string face = Auto;
  std::string kind = ScreenContent::Text;  // kept for older programs: the content says what it is
  std::string style = Dark;
  float readFrom = 4;           // metres
  std::string values = Viewer;  // whose live values it shows
  ScreenContent content;
  // The picture's place on that face, as shares of its width and height, and of the way through the thing.
  float picX = 0, picY = 0, picZ = 0;
  float picSize = 1, picH = 0;  // width and height; 0: as wide as the face, and as high as it is wide
  bool grow = false;            // people may open its picture large
  FIELDS(face, kind, style, readFrom, values, content, picX, picY, picZ, picSize, picH, grow)

  bool RoomValues() const { return values == Room; }
  float Width() const { return picSize > 0 ? picSize : 1; }
  float Height() const { return picH > 0 ? picH : Width(); }
};

}  // namespace Quelt::Creator
