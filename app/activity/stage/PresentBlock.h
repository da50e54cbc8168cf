#pragma once
#include "app/activity/lines/DialogueDef.h"
#include "app/activity/stage/MusicCue.h"

// The pieces that a scene shows and plays over the view: cards with a title, lines that are told, pieces of music.
namespace Quelt::Creator {

struct CardDef {
  static constexpr const char *Chapter = "chapter", *Lower = "lower", *Centre = "centre";
  static constexpr std::array<std::string_view, 3> Styles{Chapter, Lower, Centre};
  std::string id;
  std::string style = Chapter;
  LocText over, title, sub;  // the small line above the title, and the one below
  float seconds = 3.5f;
  bool untilClicked = false;
  std::string sound, soundName;  // a link, and how editors call it
  FIELDS(id, style, over, title, sub, seconds, untilClicked, Via<TextOrNull>(sound), Via<TextOrNull>(soundName))
  bool bright = false;  // never kept: the room stays as it is, for a moment that people look at gladly
  bool operator==(const CardDef&) const = default;

  std::string Name() const;  // never empty, unless it has no id
  bool FillsScreen() const { return style != Lower; }
};

// Said by somebody unseen, or by a character of the space.
struct NarrationLine : DialogueLine {
  static constexpr const char* Narrator = "narrator";                                  // speaker
  static constexpr const char *Shown = "shown", *Always = "always", *Hidden = "none";  // subtitles
  std::string id;
  std::string subtitles = Shown;  // as the viewer wishes
  NarrationLine() {
    speaker = Narrator;
    looksAt = AtNobody;
  }
  FIELDS(id, subtitles, Inherited<DialogueLine>(this))

  std::string Name() const;  // how it begins
};

struct MusicTrack {
  std::string id, name;
  std::string url;
  FIELDS(id, name, Via<TextOrNull>(url))
  bool operator==(const MusicTrack&) const = default;
};

struct PresentBlock {
  static constexpr const char* Block = "presentation";
  std::vector<CardDef> cards;
  std::vector<NarrationLine> lines;
  std::vector<MusicTrack> tracks;
  FIELDS(cards, lines, tracks)

  const CardDef* Card(std::string_view id) const [[clang::lifetimebound]];
  const NarrationLine* Line(std::string_view id) const [[clang::lifetimebound]];
  const MusicTrack* Track(std::string_view id) const [[clang::lifetimebound]];
  // "card2" where "card1" and "card3" are taken.
  static std::string FreeId(std::string_view stem, const std::vector<std::string>& taken);
};

}  // namespace Quelt::Creator
