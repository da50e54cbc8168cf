/*
 * Collects the blocks of a sheet through calls that can be chained, and wraps them with title and
 * recording in the JSON that the library takes.
 */
#include "service/seed/SeedSheet.h"

SeedSheet& SeedSheet::Add(const char* type, Json text, Json more) {
  // Counted from the blocks so far: the first gets "b1", the third "b3".
  Json block{{"id", "b" + std::to_string(blocks_.size() + 1)}, {"t", type}, {"text", std::move(text)}};
  // `more` wins over a key set above.
  block.update(more);
  blocks_.push_back(std::move(block));
  return *this;
}

SeedSheet& SeedSheet::Recording(const std::string& link, const std::string& name) {
  if (link.empty()) return *this;
  audio_ = link;
  audioName_ = name;
  return *this;
}

Json SeedSheet::Saved() const {
  return {{"content",
           {{"v", 1},
            {"kind", "sheet"},
            {"title", title_},
            {"page", "portrait"},
            {"blocks", blocks_},
            {"languages", {"en", "fr"}},
            {"audio", audio_},
            {"audioName", audioName_}}},
          {"title", title_},
          {"sub", "sheet"}};
}
