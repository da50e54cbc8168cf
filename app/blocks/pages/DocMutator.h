#pragma once
#include "app/blocks/language/PageDocument.h"

// Finds a block in a page, however deep, takes it out with all that stands in it, and puts it elsewhere.
class DocMutator {
 public:
  struct BlockLocation {
    enum BlockLocationKind { Root, ChainStatement, SocketArgument } Kind = Root;
    std::vector<UnifiedBlock>* Container = nullptr;  // the page's roots, or a branch
    size_t IndexInContainer = 0;
    UnifiedBlock* SocketParent = nullptr;
    std::string SocketName;
    UnifiedBlock* Block = nullptr;
  };
  static std::optional<BlockLocation> TryFindBlock(UnifiedPageDocument& page, std::string_view guid);
  static std::optional<BlockLocation> TryFindInSubtree(UnifiedBlock& block, std::string_view guid);
  static std::optional<UnifiedBlock> DetachBlock(UnifiedPageDocument& page, std::string_view guid);

  static void InsertAsRoot(UnifiedPageDocument& page, UnifiedBlock block, float x, float y);
  // False where there is no such block to stand in or to hang below; nothing changes then.
  static bool InsertIntoSocket(UnifiedPageDocument& page, std::string_view parentGuid, std::string_view socketName,
                               UnifiedBlock block);
  static bool InsertChainBelow(UnifiedPageDocument& page, std::string_view headGuid, UnifiedBlock block);
};
