/*
 * Turns an edit in the workspace into a batch of small changes that others can apply, and lists
 * the blocks that a batch concerns. A new script is taken apart from the top down, so that each
 * block is created before whatever stands in it or hangs below it. CommandsManager broadcasts the
 * batch, and uses the list to remember its own changes and to renew those of others.
 */
#include "app/blocks/workspace/EditPayloads.h"

#include "app/blocks/language/BlockParameters.h"
#include "app/blocks/pages/DocMutator.h"

namespace {

// In a spot, an empty string means no such link; in the batch, that is an absent value.
std::optional<std::string> Named(const std::string& guid) { return guid.empty() ? std::nullopt : std::optional(guid); }

// Declared ahead because Add and AddChain call each other.
void Add(BatchPayload& batch, const UnifiedBlock& block, const BlockSpot& spot);

// Only the first block takes the given spot. For A, B and C, A goes there, B below A and C below
// B.
void AddChain(BatchPayload& batch, const std::vector<UnifiedBlock>& blocks, BlockSpot spot) {
  for (const UnifiedBlock& block : blocks) {
    Add(batch, block, spot);
    spot = {.below = block.Guid};
  }
}

// A block begins empty; what stands in it follows.
void Add(BatchPayload& batch, const UnifiedBlock& block, const BlockSpot& spot) {
  batch.BlockCreates.push_back({.BlockId = block.Type,
                                .BlockGuid = block.Guid,
                                .X = spot.at.x,
                                .Y = spot.at.y,
                                .VariableKey = block.VariableKey,
                                .ParentGuid = Named(spot.parent),
                                .SocketName = Named(spot.socket),
                                .ChainBelowGuid = Named(spot.below)});
  if (block.Locked) batch.BlockLocks.push_back({.BlockGuid = block.Guid, .Locked = true});
  if (!block.Comment.empty()) batch.CommentChanges.push_back({.BlockGuid = block.Guid, .Comment = block.Comment});
  // A socket holds either a block, which is created with this one as its parent, or a literal,
  // which is sent as text.
  for (const auto& [socket, value] : *block.Arguments) {
    if (value.block())
      Add(batch, *value.block(), {.parent = block.Guid, .socket = socket});
    else
      batch.ParamChanges.push_back(
          {.BlockGuid = block.Guid, .ParamKey = socket, .RawValue = BlockValues::ToText(value.literal)});
  }
  // Bodies beyond the mouths are what follows below the block. With one mouth and two bodies,
  // Body[0] goes into the mouth and Body[1] is chained below.
  const std::vector<std::string> mouths = DocMutator::Mouths(block.Type);
  for (size_t i = 0; i < block.Body.size(); ++i) {
    BlockSpot first =
        i < mouths.size() ? BlockSpot{.parent = block.Guid, .socket = mouths[i]} : BlockSpot{.below = block.Guid};
    AddChain(batch, block.Body[i].Statements, first);
  }
}

}  // namespace

BatchPayload EditPayloads::Of(const BlockEdit& edit) {
  BatchPayload batch;
  switch (edit.kind) {
    case BlockEdit::Create: Add(batch, edit.script, edit.spot); break;
    case BlockEdit::Delete:
      batch.BlockDeletes.push_back({.BlockGuid = edit.script.Guid});
      // As in Add, the body after the last mouth holds the blocks below. They are deleted by name,
      // while those inside the mouths aren't listed.
      if (size_t mouths = DocMutator::Mouths(edit.script.Type).size(); edit.script.Body.size() > mouths) {
        for (const UnifiedBlock& below : edit.script.Body[mouths].Statements)
          batch.BlockDeletes.push_back({.BlockGuid = below.Guid});
      }
      break;
    case BlockEdit::Move:
      batch.BlockMoves.push_back({.BlockGuid = edit.first,
                                  .X = edit.spot.at.x,
                                  .Y = edit.spot.at.y,
                                  .ParentGuid = Named(edit.spot.parent),
                                  .SocketName = Named(edit.spot.socket),
                                  .ChainBelowGuid = Named(edit.spot.below)});
      break;
    case BlockEdit::Value:
      batch.ParamChanges.push_back({.BlockGuid = edit.first, .ParamKey = edit.socket, .RawValue = edit.value});
      break;
    // The value is a text here as well: anything but an empty one locks the block.
    case BlockEdit::Lock: batch.BlockLocks.push_back({.BlockGuid = edit.first, .Locked = !edit.value.empty()}); break;
    case BlockEdit::Comment: batch.CommentChanges.push_back({.BlockGuid = edit.first, .Comment = edit.value}); break;
  }
  return batch;
}

std::vector<std::string> EditPayloads::Blocks(const BatchPayload& batch) {
  std::vector<std::string> blocks;
  // Blocks that are put somewhere also concern the one they go into or below, so those are named
  // too. A guid can therefore occur several times.
  auto placed = [&](const auto& list) {
    for (const auto& edit : list) {
      blocks.push_back(edit.BlockGuid);
      for (const auto& on : {edit.ParentGuid, edit.ChainBelowGuid}) {
        if (on) blocks.push_back(*on);
      }
    }
  };
  auto changed = [&](const auto& list) {
    for (const auto& edit : list) blocks.push_back(edit.BlockGuid);
  };
  placed(batch.BlockCreates);
  placed(batch.BlockMoves);
  changed(batch.ParamChanges);
  changed(batch.BlockLocks);
  changed(batch.CommentChanges);
  changed(batch.BlockDeletes);
  return blocks;
}
