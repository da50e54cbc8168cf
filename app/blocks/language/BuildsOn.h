#pragma once
#include <initializer_list>
#include <string_view>

#include "app/network/hub/Unanswered.h"

struct UnifiedBlock;

// Which blocks build on what others have asked the room for. Scripts wait there until it is done, so that each block
// finds done what the ones above it did.
//
//   BuildsOn::Add("score", {"reporter_score_"});  // all blocks whose names begin so, on requests "score.*"
struct BuildsOn {
  // The kind is the first word of requests and notices, or a call of things.
  static void Add(std::string_view kind, std::initializer_list<std::string_view> blocks);
  static Quelt::Creator::Unanswered::Kinds Of(const UnifiedBlock& block);  // with what stands in its inputs
};
