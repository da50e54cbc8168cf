#pragma once
#include "base/data/Record.h"

// Edits of a program as they travel between those who edit it. Each page numbers its own in "seq".
struct BlockCreatePayload {
  std::string PageId, BlockId, BlockGuid;  // BlockId: the kind of block
  float X = 0, Y = 0;
  std::optional<std::string> ParametersJson, VariableKey;  // the first is kept free
  std::optional<std::string> ParentGuid, SocketName;       // of the block that it stands in
  std::optional<std::string> ChainBelowGuid;               // of the block that it hangs below
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("blockId", BlockId), Named("blockGuid", BlockGuid), Named("x", X),
         Named("y", Y), Named("parameters", ParametersJson), Named("variableKey", VariableKey),
         Named("parentGuid", ParentGuid), Named("socketName", SocketName), Named("chainBelowGuid", ChainBelowGuid),
         Named("seq", Seq))
};
struct BlockMovePayload {
  std::string PageId, BlockGuid;
  float X = 0, Y = 0;
  std::optional<std::string> ParentGuid, SocketName, ChainBelowGuid;
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("blockGuid", BlockGuid), Named("x", X), Named("y", Y),
         Named("parentGuid", ParentGuid), Named("socketName", SocketName), Named("chainBelowGuid", ChainBelowGuid),
         Named("seq", Seq))
};
struct BlockDeletePayload {
  std::string PageId, BlockGuid;
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("blockGuid", BlockGuid), Named("seq", Seq))
};
struct BlockLockPayload {
  std::string PageId, BlockGuid;
  bool Locked = false;
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("blockGuid", BlockGuid), Named("locked", Locked), Named("seq", Seq))
};
struct BlockCommentChangePayload {
  std::string PageId, BlockGuid, Comment;
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("blockGuid", BlockGuid), Named("comment", Comment), Named("seq", Seq))
};
struct ParamChangePayload {
  std::string PageId, BlockGuid, ParamKey, RawValue;
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("blockGuid", BlockGuid), Named("paramKey", ParamKey),
         Named("rawValue", RawValue), Named("seq", Seq))
};
// Several at once, of one page. The number is the batch's alone.
struct BatchPayload {
  std::string PageId;
  int32_t Seq = 0;
  std::vector<BlockCreatePayload> BlockCreates;
  std::vector<BlockMovePayload> BlockMoves;
  std::vector<ParamChangePayload> ParamChanges;
  std::vector<BlockLockPayload> BlockLocks;
  std::vector<BlockCommentChangePayload> CommentChanges;
  std::vector<BlockDeletePayload> BlockDeletes;
  FIELDS(Named("pageId", PageId), Named("seq", Seq), Named("blockCreates", BlockCreates),
         Named("blockMoves", BlockMoves), Named("paramChanges", ParamChanges), Named("blockLocks", BlockLocks),
         Named("commentChanges", CommentChanges), Named("blockDeletes", BlockDeletes))
};
struct VariableCrudPayload {
  std::string PageId, Op, Key;  // "create", "delete", "rename"
  std::optional<std::string> NewKey, VarType, DefaultValue;
  int32_t Seq = 0;
  FIELDS(Named("pageId", PageId), Named("op", Op), Named("key", Key), Named("newKey", NewKey),
         Named("varType", VarType), Named("default", DefaultValue), Named("seq", Seq))
};
struct MessageCrudPayload {
  std::string Op, Name;  // "create", "shared", "delete", "rename"
  std::optional<std::string> NewName;
  bool IsShared = false;
  FIELDS(Named("op", Op), Named("name", Name), Named("newName", NewName), Named("isShared", IsShared))
};
struct PageCrudPayload {
  std::string Op, PageId, Name;  // "create", "delete", "rename", "autostart" with "1" or "0"
  FIELDS(Named("op", Op), Named("pageId", PageId), Named("name", Name))
};
struct SnapshotRequestPayload {
  std::string PageId;
  int32_t RequesterActor = 0;
  FIELDS(Named("pageId", PageId), Named("requesterActor", RequesterActor))
};

// The events by which they travel, to all others; a snapshot goes to who asked, as page id, transfer id, number of the
// piece, how many there are, and the piece.
struct EditEvents {
  enum Code : uint8_t {
    EvBlockCreate = 100,
    EvBlockMove,
    EvBlockDelete,
    EvBlockLock,
    EvBlockCommentChange,
    EvBatch,
    EvParamChange,
    EvVariableCrud,
    EvSnapshotRequest,
    EvSnapshotResponse
  };
  static constexpr size_t SnapshotPiece = 24000;  // characters
};
