#pragma once
#include "app/blocks/language/BlockProgram.h"
#include "app/blocks/language/ScriptRun.h"
#include "engine/scene/Node.h"

// What the scripts of a page run in, or those of a copy that a page made of a thing. Triggers listen on every device.
// Scripts that begin with the page run where room scripts run.
class ExecutableContext final : public Object {
 public:
  static constexpr size_t MaxClones = 50;  // of a page
  // For a copy: with the page, or the copy, that made it.
  explicit ExecutableContext(Node* sceneObject = nullptr, ExecutableContext* parent = nullptr);
  ~ExecutableContext() override;

  std::string pageId;
  Ref<Node> SceneObject, CloneSource;  // of a copy: itself, and what it is a copy of
  const bool IsClone;
  Own<VariablesManager> PageVariables;
  bool JoiningRun = false;  // the page runs in the room already: for the next start
  bool Joined = false;      // it ran in the room before it ran here
  int32_t StartNumber = 0;  // which start in this room it is: the same on every device
  float StartedAt = 0;      // game time
  Own<BlockProgram> program;

  ExecutableContext& Page();
  const std::string& PageId() { return Page().pageId; }
  void Load(std::shared_ptr<const UnifiedPageDocument> page);  // for the next start
  const std::shared_ptr<const UnifiedPageDocument>& document() const { return document_; }
  bool Running() const { return running_.has_value(); }
  void Execute();  // again, if it runs
  void Stop(bool removeCopies);
  void Dispose();  // for good, with the copy

  void BeginScripts();  // those that begin with the page, where no device has done so yet
  // The blocks at the heads of scripts that run on this device, or did a moment ago. With those of copies.
  std::vector<std::string> RunningScripts() const;

  // ---- copies of things
  bool TryIncrementCloneCount();  // a place for one more, until it is tracked or released
  void ReleaseClone();
  void TrackClone(const Own<ExecutableContext>& copy);
  void AdoptCopy(Node& copy, Node* source);  // one that somebody left behind
  static void StopCloneScripts(const Node& copy);

 private:
  void Launch(int32_t place, Cancel token);

  Ref<ExecutableContext> parent_;
  std::shared_ptr<const UnifiedPageDocument> document_;
  struct Source final {
    CancelSource cancel;
    Source() = default;
    explicit Source(Cancel parent) : cancel(std::move(parent)) {}
  };
  std::optional<Source> running_;
  std::vector<size_t> notBegun_;  // scripts that another device should begin
  std::vector<Own<ExecutableContext>> clones_;
  size_t pendingClones_ = 0;
  bool disposed_ = false;
};

// Told once a frame, before scripts go on: for blocks that watch something.
class FrameMethods final : public Component {
 public:
  static void Bootstrap();
  static inline PerRun<Event<>> UpdateEvent;
  void OnFrame() override;
};

// The pages that run on this device.
class PageExecutionRegistry {
 public:
  static inline PerRun<Event<const std::string&>> OnPageStarted, OnPageStopped;
  static void Register(const std::string& pageId, const Own<ExecutableContext>& context);
  static void Unregister(const std::string& pageId);  // who stops it himself
  static bool IsRunning(std::string_view pageId) { return GetContext(pageId); }
  static ExecutableContext* GetContext(std::string_view pageId);
  static std::vector<std::string> RunningIds();
  static void StopPage(const std::string& pageId, bool removeCopies = true);
  static void StopAll(bool removeCopies = true);
};
