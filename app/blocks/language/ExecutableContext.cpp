/*
 * Runs the scripts of a page and of the copies made from its things. Load compiles a document,
 * Execute lets the triggers listen and then launches the other scripts or puts them off for
 * BeginScripts, and Stop cancels it all, copies included. A copy has a context of its own but
 * shares the page's variables, and the outermost page keeps the list of copies. FrameMethods moves
 * the engine on each frame, and PageExecutionRegistry holds the running pages by id.
 */
#include "app/blocks/language/ExecutableContext.h"

#include <algorithm>

#include "app/blocks/language/BlockCompiler.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/FirstScripts.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEngine.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace {
PerRun<std::map<uint32_t, Ref<ExecutableContext>>> ofCopies;  // by the number of the copy's node
PerRun<std::map<std::string, Own<ExecutableContext>, std::less<>>> pages;
}  // namespace

ExecutableContext::ExecutableContext(Node* sceneObject, ExecutableContext* parent)
    : SceneObject(sceneObject), IsClone(parent), parent_(parent) {
  if (parent) PageVariables = parent->PageVariables;
}

ExecutableContext::~ExecutableContext() {
  if (program) program->Release();
}

// Climbs to the outermost context, so a copy of a copy belongs to the same page.
ExecutableContext& ExecutableContext::Page() { return parent_ ? parent_->Page() : *this; }

void ExecutableContext::Load(std::shared_ptr<const UnifiedPageDocument> page) {
  document_ = std::move(page);
  Own<BlockProgram> before = program;
  // Without a document there is no program, and Execute then starts nothing.
  program = document_ ? BlockCompiler::Compile(*document_, *this) : nullptr;
  if (before) before->Release();
}

void ExecutableContext::Execute() {
  // A start at time 0 counts as 0.001, so the value is above zero once the page has started.
  StartedAt = std::max(static_cast<float>(Clock::Time()), 0.001f);
  if (running_) running_->cancel.Request();
  // The cancelled scripts leave the engine before the new run gets its token.
  ScriptEngine::DropCancelled();
  running_.emplace();
  notBegun_.clear();
  // Taken and cleared at once: it holds for a single start.
  Joined = std::exchange(JoiningRun, false);
  if (!program) return;

  Own<BlockProgram> now = program;  // a script may start the page anew
  Cancel token = running_->cancel.token();
  // While waiting, scripts are noted in notBegun_ for later. Without waiting, LastingScripts
  // decides, and if it says no they are neither launched nor noted.
  const bool waits = !ScriptAuthority::RunsRoomScripts() || FirstScripts::AreHeld();
  const bool begins = !waits && LastingScripts::Begins(*this);
  // All listen before the first one runs: it may send the message for which another one waits.
  for (const BlockProgram::Script& script : now->scripts) {
    if (script.trigger) script.trigger->Begin({.Token = token, .Context = this});
  }
  // A script that stops or restarts the page cancels this token, and the remaining ones must not
  // start in the old run.
  for (size_t i = 0; i < now->scripts.size() && !token.Requested(); ++i) {
    const BlockProgram::Script& script = now->scripts[i];
    if (script.trigger) continue;
    // Scripts of this kind start at once, whichever device runs the room's scripts.
    if (script.kind == BlockProgram::Script::AsCopy || begins)
      Launch(script.begin, token);
    else if (waits)
      notBegun_.push_back(i);
  }
}

void ExecutableContext::Launch(int32_t place, Cancel token) {
  ScriptEngine::Start(place, {.Token = std::move(token), .Context = this});
}

// The device that should have begun them may have left before it did.
void ExecutableContext::BeginScripts() {
  if (notBegun_.empty() || !running_ || !program || !ScriptAuthority::RunsRoomScripts()) return;
  // Emptied before anything is launched, so a second call can't begin the same scripts twice.
  const std::vector<size_t> scripts = std::exchange(notBegun_, {});
  if (!LastingScripts::Begins(*this)) return;
  Own<BlockProgram> now = program;
  Cancel token = running_->cancel.token();
  for (size_t script : scripts) {
    if (!token.Requested()) Launch(now->scripts[script].begin, token);
  }
}

std::vector<std::string> ExecutableContext::RunningScripts() const {
  constexpr double Moment = 0.3;  // seconds: most are through within a frame, which nobody would see
  std::vector<std::string> heads;
  const auto add = [&heads](const ExecutableContext& context) {
    if (!context.program) return;
    for (const BlockProgram::Script& script : context.program->scripts) {
      // A script whose last mark is 0.2 seconds old still counts, one at 0.4 doesn't. A guid can
      // come up several times, as copies run the same page.
      if (script.running > 0 || Clock::Time() - script.ranAt < Moment) heads.push_back(script.guid);
    }
  };
  add(*this);
  for (const Own<ExecutableContext>& copy : clones_) add(*copy);
  return heads;
}

void ExecutableContext::Stop(bool removeCopies) {
  // Keeps this context alive to the end, even if the calls below release its last other owner.
  Own<ExecutableContext> self(this);
  notBegun_.clear();
  JoiningRun = false;
  // Moved out first, so that changes to the list during the loop can't upset it.
  for (const Own<ExecutableContext>& copy : std::exchange(clones_, {})) {
    copy->Stop(removeCopies);
    // Online, only the scripts of the copies are stopped here and their nodes stay.
    if (removeCopies && !ScriptAuthority::Online() && copy->SceneObject) {
      SceneTargets::DeleteAsync(copy->SceneObject, {}).Forget();
    }
  }
  if (!running_) return;
  running_->cancel.Request();
  running_.reset();
  ScriptEngine::DropCancelled();
}

void ExecutableContext::Dispose() {
  Stop(true);
  disposed_ = true;
  if (SceneObject) Destroy(*SceneObject);
}

// ---- copies of things

bool ExecutableContext::TryIncrementCloneCount() {
  // The limit holds for the whole page, however deep its copies are nested.
  if (parent_) return Page().TryIncrementCloneCount();
  for (const Own<ExecutableContext>& copy : clones_) {
    if (!copy->SceneObject) copy->Stop(true);  // nobody else ends the scripts of one that was destroyed
  }
  std::erase_if(clones_, [](const Own<ExecutableContext>& copy) { return copy->disposed_ || !copy->SceneObject; });
  // Copies still being made count too: with 3 tracked and 2 pending, 5 is compared with the limit.
  // A true result reserves a place that ReleaseClone gives back.
  if (clones_.size() + pendingClones_ >= MaxClones) return false;
  ++pendingClones_;
  return true;
}

void ExecutableContext::ReleaseClone() {
  size_t& pending = Page().pendingClones_;
  // The count is unsigned and would wrap around below zero.
  if (pending > 0) --pending;
}

void ExecutableContext::TrackClone(const Own<ExecutableContext>& copy) {
  if (!copy) return;
  Page().clones_.push_back(copy);
  if (copy->SceneObject) (*ofCopies)[copy->SceneObject->id()] = copy;
}

void ExecutableContext::AdoptCopy(Node& copy, Node* source) {
  if (IsClone || !running_) return;
  // A copy that already has a live context is left alone, or its scripts would run twice.
  if (auto known = ofCopies->find(copy.id()); known != ofCopies->end() && known->second && !known->second->disposed_) {
    return;
  }
  auto context = Make<ExecutableContext>(&copy, this);
  context->CloneSource = source;
  context->Load(document_);
  // Tracked before it runs, so a script that stops the page at once finds this copy and stops it
  // too.
  TrackClone(context);
  context->Execute();
}

void ExecutableContext::StopCloneScripts(const Node& copy) {
  auto known = ofCopies->find(copy.id());
  if (known == ofCopies->end()) return;
  // Held as an owner before its entry goes. The page's own list keeps the disposed context until
  // TryIncrementCloneCount next clears it out.
  Own<ExecutableContext> context(known->second.Get());
  ofCopies->erase(known);
  if (!context) return;
  context->Stop(true);
  context->disposed_ = true;
}

// ---- frames

void FrameMethods::Bootstrap() {
  Node& node = Scenes::Kept().Add("[FrameMethods]");
  node.Add<FrameMethods>();
}

void FrameMethods::OnFrame() {
  (*UpdateEvent)();
  // Listeners of UpdateEvent hear of the frame before the engine takes its turn.
  ScriptEngine::Frame();
}

// ---- pages that run

void PageExecutionRegistry::Register(const std::string& pageId, const Own<ExecutableContext>& context) {
  if (!context || pageId.empty()) return;
  // A new context under a known id takes the place of the old one without another announcement.
  bool fresh = !pages->contains(pageId);
  (*pages)[pageId] = context;
  if (fresh) (*OnPageStarted)(pageId);
}

// Only forgets the page and announces it; StopPage also ends its scripts.
void PageExecutionRegistry::Unregister(const std::string& pageId) {
  if (pages->erase(pageId)) (*OnPageStopped)(pageId);
}

ExecutableContext* PageExecutionRegistry::GetContext(std::string_view pageId) {
  auto found = pages->find(pageId);
  return found == pages->end() ? nullptr : found->second.Get();
}

std::vector<std::string> PageExecutionRegistry::RunningIds() {
  // A copy of the ids, which lets StopAll remove pages while it goes through them.
  std::vector<std::string> ids;
  for (const auto& [id, context] : *pages) ids.push_back(id);
  return ids;
}

void PageExecutionRegistry::StopPage(const std::string& pageId, bool removeCopies) {
  auto found = pages->find(pageId);
  if (found == pages->end()) return;
  Own<ExecutableContext> context = found->second;
  // Out of the registry before its scripts end, so nobody finds a page that is stopping; the owner
  // above keeps it alive meanwhile.
  pages->erase(found);
  context->Stop(removeCopies);
  (*OnPageStopped)(pageId);
}

void PageExecutionRegistry::StopAll(bool removeCopies) {
  for (const std::string& id : RunningIds()) StopPage(id, removeCopies);
}
