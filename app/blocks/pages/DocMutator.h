#pragma once
#include "app/blocks/language/PageDocument.h"

// Finds a block in a page, however deep, takes it out with all that stands in it, and puts it elsewhere.
// A head of a script carries what hangs below it, in one branch more than it has mouths.
class DocMutator {
 public:
  struct BlockLocation {
    enum BlockLocationKind { Root, ChainStatement, SocketArgument } Kind = Root;
    std::vector<UnifiedBlock>* Container = nullptr;  // the page's roots, or a branch
    size_t IndexInContainer = 0;
    UnifiedBlock* SocketParent = nullptr;
    std::string SocketName;
    UnifiedBlock* Block = nullptr;
    int Depth = 0;
  };
  static std::optional<BlockLocation> TryFindBlock(UnifiedPageDocument& page, std::string_view guid);
  static std::optional<BlockLocation> TryFindInSubtree(UnifiedBlock& block, std::string_view guid);
  static std::optional<UnifiedBlock> DetachBlock(UnifiedPageDocument& page, std::string_view guid);
  static std::optional<UnifiedBlock> DetachScript(UnifiedPageDocument& page,
                                                  std::string_view guid);  // with those below

  // Whether a script can go to where another block is: not into itself, and not too deep.
  static bool MayMove(UnifiedPageDocument& page, std::string_view guid, std::string_view to);

  static void InsertAsRoot(UnifiedPageDocument& page, UnifiedBlock script, float x, float y);
  // False where there is no such block to stand in or to hang below, or too deep a one; nothing changes then.
  static bool InsertIntoSocket(UnifiedPageDocument& page, std::string_view parentGuid, std::string_view socketName,
                               UnifiedBlock script);
  static bool InsertChainBelow(UnifiedPageDocument& page, std::string_view headGuid, UnifiedBlock script);

  static void SetValue(UnifiedBlock& block, const std::string& socket, SocketValue value);  // its name in lower case

  // Follows the name of an input that holds a block: what was typed there before. It counts again without the block.
  static constexpr std::string_view Beneath = ".typed";

  // The names of a kind of block's mouths, in the order of its body.
  static std::vector<std::string> Mouths(std::string_view type);
  static constexpr int MostNesting = 200;  // the editor shows no deeper blocks
};
