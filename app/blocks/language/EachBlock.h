#pragma once
#include "app/blocks/language/PageDocument.h"

// Visits a block and all that stand in it or below it.
template <class F>
void EachBlock(const UnifiedBlock& block, const F& visit) {
  visit(block);
  if (block.Arguments) {
    for (const auto& [socket, value] : *block.Arguments) {
      if (value.block()) EachBlock(*value.block(), visit);
    }
  }
  for (const UnifiedBranch& branch : block.Body) {
    for (const UnifiedBlock& below : branch.Statements) EachBlock(below, visit);
  }
}
