#pragma once
#include "app/interface/kit/LocText.h"

namespace Quelt::Creator {

// A clue that something in the space gives. It stands in the record of that thing, under "clue".
struct ClueDef {
  static constexpr const char *PictureSource = "source", *PictureNone = "none";  // picture, besides links
  static constexpr const char *Toast = "toast", *Silent = "silent";              // notify
  static constexpr const char *Always = "always", *DuringSearch = "search";      // when
  static constexpr size_t LongestTitle = 80;

  std::string id;  // one in the space; without one it is never given
  LocText title, text;
  std::string category;  // empty: none
  std::string picture = PictureSource;
  std::string notify = Toast;
  std::string when = Always;  // or only while an open task asks for it
  FIELDS(id, title, text, category, picture, notify, when)

  std::string Title() const;  // in today's language; without one its id
  bool HasChosenPicture() const;
  // A new clue of these words. Its id is free.
  static ClueDef Fresh(std::string_view words);
};

// A clue and the place where one can find it.
struct SceneClue {
  static constexpr const char *Script = "script", *Info = "info", *Film = "film", *Item = "item", *Phrase = "phrase",
                              *Line = "line", *Reply = "reply", *Doc = "doc";
  ClueDef def;
  std::string kind;     // of the place
  std::string where;    // in words, in today's language
  std::string picture;  // of the place; empty: none
};

}  // namespace Quelt::Creator
