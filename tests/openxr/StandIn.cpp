// A stand-in for the runtime of a headset, as a library that OpenXR's loader finds. It shows nothing: it checks in
// which order it is called, keeps the pictures that it is given, and has head and hands where a test puts them.
#include "tests/openxr/StandIn.h"

#include <epoxy/egl.h>
#include <epoxy/gl.h>

#define XR_USE_GRAPHICS_API_OPENGL
#define XR_USE_PLATFORM_EGL
#include <openxr/openxr.h>
#include <openxr/openxr_platform.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <map>
#include <string>
#include <thread>
#include <utility>
#include <vector>

extern "C" {
// Has a plain C name and is visible outside the library, so a test can look it up by name. Wishes
// such as head, hands and wanted are read from it, and counts, pictures and the first mistake are
// written back.
__attribute__((visibility("default"))) StandIn standInNow;
}

namespace {

StandIn& now = standInNow;
constexpr int Width = 640, Height = 720, Images = 3;

// One swapchain. next is the index that Acquire hands out, held the one in the program's hands or
// -1, and waited tells whether WaitImage has been called for it.
struct Chain {
  std::vector<uint32_t> textures;
  int next = 0, held = -1;
  bool waited = false;
  int last = -1;  // that was released
};
std::vector<Chain> chains;
// Index 0 is taken from the start because 0 is XR_NULL_PATH; real paths count from 1.
std::vector<std::string> paths{""};
std::deque<XrSessionState> news;
struct Action {
  std::string name;
};
std::vector<Action> actions;
struct Space {
  int kind;  // 0: the room, 1: the head, 2 and 3: the hands
};
std::vector<Space> spaces;
// Atomic since a program may wait for frames on one thread and begin them, or end the session, on
// another.
std::atomic<bool> running{false}, waited{false};
bool begun = false, attached = false;
// Nanoseconds. Only WaitFrame moves it, and it starts above 0 because LocateSpace refuses times
// that aren't positive.
XrTime clockNow = 1000000000;

// Counts each mistake but keeps the words of the first, since later ones may just follow from it.
// Callers either return its error or, as with pictures still held in EndFrame, drop it and carry
// on.
XrResult Wrong(const char* why) {
  if (now.wrong++ == 0) std::snprintf(now.why, sizeof now.why, "%s", why);
  return XR_ERROR_CALL_ORDER_INVALID;
}

// The state changes at once while the program hears of it later, so now.state can be ahead of what
// PollEvent has told: right after CreateSession it is READY with two events still queued.
void Say(XrSessionState state) {
  now.state = state;
  news.push_back(state);
}

// Adds 1 so that the first item doesn't get the null handle. There is one instance and one
// session, so these use index 0 throughout.
template <class H>
H Handle(size_t index) {
  return reinterpret_cast<H>(index + 1);
}
// A null handle wraps round to the largest size_t, which the range checks at its users catch.
template <class H>
size_t IndexOf(H handle) {
  return reinterpret_cast<size_t>(handle) - 1;
}

// The seven numbers are position x, y, z and then rotation x, y, z, w, while XrPosef wants the
// rotation first. EndFrame writes eyes in the same order.
XrPosef PoseOf(const float (&from)[7]) { return {{from[3], from[4], from[5], from[6]}, {from[0], from[1], from[2]}}; }

// Serves OpenXR's habit of calling twice: with room 0 just the count is given, then the list is
// filled. With too little room nothing is copied, but the count is there for another try.
template <class T>
XrResult List(const std::vector<T>& all, uint32_t room, uint32_t* count, T* into) {
  *count = static_cast<uint32_t>(all.size());
  if (room == 0) return XR_SUCCESS;
  if (room < all.size()) return XR_ERROR_SIZE_INSUFFICIENT;
  std::copy(all.begin(), all.end(), into);
  return XR_SUCCESS;
}

// Some runtimes take pictures from no other kind of window. Debian's validation layer knows no other either: it can
// look over the program's shoulder with this set, in a window.
bool OnlyGlx() { return std::getenv("QUELT_STAND_IN_GLX") != nullptr; }

// ---- what there is

XrResult Extensions(const char*, uint32_t room, uint32_t* count, XrExtensionProperties* into) {
  // OpenGL comes first because the count of 1 under OnlyGlx cuts off the EGL name at the end.
  const char* names[] = {XR_KHR_OPENGL_ENABLE_EXTENSION_NAME, XR_MNDX_EGL_ENABLE_EXTENSION_NAME};
  *count = OnlyGlx() ? 1 : 2;
  if (room == 0) return XR_SUCCESS;
  for (uint32_t i = 0; i < *count; ++i) {
    std::snprintf(into[i].extensionName, XR_MAX_EXTENSION_NAME_SIZE, "%s", names[i]);
    into[i].extensionVersion = 1;
  }
  return XR_SUCCESS;
}

XrResult CreateInstance(const XrInstanceCreateInfo*, XrInstance* made) {
  *made = Handle<XrInstance>(0);
  return XR_SUCCESS;
}
XrResult DestroyInstance(XrInstance) { return XR_SUCCESS; }
XrResult InstanceProperties(XrInstance, XrInstanceProperties* into) {
  into->runtimeVersion = XR_MAKE_VERSION(1, 0, 0);
  std::snprintf(into->runtimeName, XR_MAX_RUNTIME_NAME_SIZE, "Stand-in");
  return XR_SUCCESS;
}
XrResult ResultToString(XrInstance, XrResult value, char into[XR_MAX_RESULT_STRING_SIZE]) {
  std::snprintf(into, XR_MAX_RESULT_STRING_SIZE, "%d", static_cast<int>(value));
  return XR_SUCCESS;
}
XrResult GetSystem(XrInstance, const XrSystemGetInfo*, XrSystemId* system) {
  *system = 1;
  return XR_SUCCESS;
}
XrResult SystemProperties(XrInstance, XrSystemId, XrSystemProperties* into) {
  std::snprintf(into->systemName, XR_MAX_SYSTEM_NAME_SIZE, "Stand-in");
  return XR_SUCCESS;
}
XrResult Requirements(XrInstance, XrSystemId, XrGraphicsRequirementsOpenGLKHR* into) {
  into->minApiVersionSupported = XR_MAKE_VERSION(3, 3, 0);
  into->maxApiVersionSupported = XR_MAKE_VERSION(4, 6, 0);
  return XR_SUCCESS;
}
XrResult ViewSizes(XrInstance, XrSystemId, XrViewConfigurationType, uint32_t room, uint32_t* count,
                   XrViewConfigurationView* into) {
  *count = 2;
  for (uint32_t i = 0; i < room; ++i) {
    into[i].recommendedImageRectWidth = into[i].maxImageRectWidth = Width;
    into[i].recommendedImageRectHeight = into[i].maxImageRectHeight = Height;
    into[i].recommendedSwapchainSampleCount = into[i].maxSwapchainSampleCount = 1;
  }
  return XR_SUCCESS;
}
XrResult ViewKinds(XrInstance, XrSystemId, uint32_t room, uint32_t* count, XrViewConfigurationType* into) {
  return List<XrViewConfigurationType>({XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO}, room, count, into);
}
XrResult BlendModes(XrInstance, XrSystemId, XrViewConfigurationType, uint32_t room, uint32_t* count,
                    XrEnvironmentBlendMode* into) {
  return List<XrEnvironmentBlendMode>({XR_ENVIRONMENT_BLEND_MODE_OPAQUE}, room, count, into);
}
XrResult StringToPath(XrInstance, const char* text, XrPath* path) {
  // Equal text must give an equal path, so known ones are looked up first. Paths are only
  // appended, so a number once given stays valid.
  for (size_t i = 1; i < paths.size(); ++i) {
    if (paths[i] == text) return *path = i, XR_SUCCESS;
  }
  paths.push_back(text);
  *path = paths.size() - 1;
  return XR_SUCCESS;
}
// The count includes the closing zero byte: /user/hand/left has 15 characters and gives 16.
XrResult PathToString(XrInstance, XrPath path, uint32_t room, uint32_t* count, char* into) {
  const std::string& text = paths.at(path);
  *count = static_cast<uint32_t>(text.size() + 1);
  if (room) std::memcpy(into, text.c_str(), text.size() + 1);
  return XR_SUCCESS;
}

// ---- the session

XrResult CreateSession(XrInstance, const XrSessionCreateInfo* asked, XrSession* made) {
  // Looks at the first structure behind next, which must be the window binding that fits the
  // extension offered: Xlib with OnlyGlx, EGL without.
  const auto* with = static_cast<const XrBaseInStructure*>(asked->next);
  if (!with || with->type != (OnlyGlx() ? XR_TYPE_GRAPHICS_BINDING_OPENGL_XLIB_KHR : XR_TYPE_GRAPHICS_BINDING_EGL_MNDX))
    return XR_ERROR_GRAPHICS_DEVICE_INVALID;
  *made = Handle<XrSession>(0);
  Say(XR_SESSION_STATE_IDLE);
  Say(XR_SESSION_STATE_READY);
  return XR_SUCCESS;
}
XrResult DestroySession(XrSession) {
  running = false;
  return XR_SUCCESS;
}
XrResult BeginSession(XrSession, const XrSessionBeginInfo*) {
  if (now.state != XR_SESSION_STATE_READY || running) return Wrong("a session begins that isn't ready");
  running = true;
  // All three are queued at once, so now.state is FOCUSED right away while the program still polls
  // its way through them.
  for (XrSessionState state : {XR_SESSION_STATE_SYNCHRONIZED, XR_SESSION_STATE_VISIBLE, XR_SESSION_STATE_FOCUSED})
    Say(state);
  return XR_SUCCESS;
}
XrResult EndSession(XrSession) {
  if (now.state != XR_SESSION_STATE_STOPPING) return Wrong("a session ends that isn't stopping");
  if (begun) Wrong("a session ends within a frame");
  running = false;
  Say(XR_SESSION_STATE_IDLE);
  // A session that was only asked to stop rests at IDLE; EXITING follows when the test wants the
  // program to leave.
  if (now.wanted == XR_SESSION_STATE_EXITING) Say(XR_SESSION_STATE_EXITING);
  return XR_SUCCESS;
}
XrResult PollEvent(XrInstance, XrEventDataBuffer* event) {
  // Compares by the order of the enum: STOPPING, LOSS_PENDING and EXITING come after FOCUSED. Say
  // moves the state away from FOCUSED, so the stop is announced once per session.
  if (running && now.wanted >= XR_SESSION_STATE_STOPPING && now.state == XR_SESSION_STATE_FOCUSED)
    Say(XR_SESSION_STATE_STOPPING);
  if (news.empty()) return XR_EVENT_UNAVAILABLE;
  auto& told = reinterpret_cast<XrEventDataSessionStateChanged&>(*event);
  told = {XR_TYPE_EVENT_DATA_SESSION_STATE_CHANGED};
  told.session = Handle<XrSession>(0);
  told.state = news.front();
  told.time = clockNow;
  news.pop_front();
  return XR_SUCCESS;
}

// ---- places

XrResult SpaceKinds(XrSession, uint32_t room, uint32_t* count, XrReferenceSpaceType* into) {
  return List<XrReferenceSpaceType>(
      {XR_REFERENCE_SPACE_TYPE_VIEW, XR_REFERENCE_SPACE_TYPE_LOCAL, XR_REFERENCE_SPACE_TYPE_STAGE}, room, count, into);
}
XrResult CreateReferenceSpace(XrSession, const XrReferenceSpaceCreateInfo* asked, XrSpace* made) {
  spaces.push_back({asked->referenceSpaceType == XR_REFERENCE_SPACE_TYPE_VIEW ? 1 : 0});
  *made = Handle<XrSpace>(spaces.size() - 1);
  return XR_SUCCESS;
}
XrResult CreateActionSpace(XrSession, const XrActionSpaceCreateInfo* asked, XrSpace* made) {
  // The hand is told by the end of its path; what doesn't end in left counts as right.
  spaces.push_back({paths.at(asked->subactionPath).ends_with("left") ? 2 : 3});
  *made = Handle<XrSpace>(spaces.size() - 1);
  return XR_SUCCESS;
}
// The entry stays in spaces, because a handle is an index and erasing would shift the ones after
// it.
XrResult DestroySpace(XrSpace) { return XR_SUCCESS; }
// The base space is ignored: poses come as the test gave them, in the room.
XrResult LocateSpace(XrSpace space, XrSpace, XrTime time, XrSpaceLocation* into) {
  if (time <= 0) return XR_ERROR_TIME_INVALID;
  const int kind = spaces.at(IndexOf(space)).kind;
  // 15 sets all four flags, position and rotation both valid and tracked. Hands that aren't there
  // get 0, and the program must not use the pose then.
  into->locationFlags = kind >= 2 && !now.handsThere ? 0 : 15;
  into->pose = kind == 1 ? PoseOf(now.head) : kind >= 2 ? PoseOf(now.hands[kind - 2]) : XrPosef{{0, 0, 0, 1}, {}};
  return XR_SUCCESS;
}
XrResult LocateViews(XrSession, const XrViewLocateInfo*, XrViewState* state, uint32_t room, uint32_t* count,
                     XrView* into) {
  *count = 2;
  state->viewStateFlags = 15;
  for (uint32_t i = 0; i < room; ++i) {
    into[i].pose = PoseOf(now.head);
    // The eyes stand 64 mm apart: with the head at x = 1 they are at 0.968 and 1.032.
    into[i].pose.position.x += i ? 0.032f : -0.032f;
    // Left, right, up, down in radians. The eyes mirror each other and neither view is symmetric,
    // so a swap of eyes or sides can show in the picture.
    into[i].fov = {i ? -0.7f : -0.8f, i ? 0.8f : 0.7f, 0.75f, -0.85f};
  }
  return XR_SUCCESS;
}

// ---- frames and pictures

XrResult WaitFrame(XrSession, const XrFrameWaitInfo*, XrFrameState* into) {
  if (!running) return XR_ERROR_SESSION_NOT_RUNNING;
  // While the test sets sleeps, the call doesn't return. It checks every 2 ms whether that is
  // over, the session has ended or it is stopping; the last two keep a program from hanging as it
  // shuts down.
  while (now.sleeps && running && now.state != XR_SESSION_STATE_STOPPING)
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  waited = true;
  // About 90 frames a second, counted and not measured, so times are the same in each run.
  clockNow += 11111111;
  into->predictedDisplayTime = clockNow;
  into->predictedDisplayPeriod = 11111111;
  into->shouldRender = now.state == XR_SESSION_STATE_VISIBLE || now.state == XR_SESSION_STATE_FOCUSED;
  return XR_SUCCESS;
}
XrResult BeginFrame(XrSession, const XrFrameBeginInfo*) {
  // One wait allows one beginning: exchange uses it up, even if the next check then refuses the
  // frame.
  if (!waited.exchange(false)) return Wrong("a frame begins that nobody waited for");
  if (begun) return Wrong("a frame begins within another");
  begun = true;
  return XR_SUCCESS;
}
XrResult EndFrame(XrSession, const XrFrameEndInfo* end) {
  if (!begun) return Wrong("a frame ends that hasn't begun");
  begun = false;
  ++now.frames;
  // Pictures must be released before the frame ends; one still held is noted and the frame goes
  // on.
  for (const Chain& chain : chains) {
    if (chain.held >= 0) Wrong("a frame ends with a picture in hand");
  }
  if (!end->layerCount) return XR_SUCCESS;
  ++now.drawn;
  const auto& layer = *reinterpret_cast<const XrCompositionLayerProjection*>(end->layers[0]);
  for (uint32_t i = 0; i < std::min(layer.viewCount, 2u); ++i) {
    const XrCompositionLayerProjectionView& view = layer.views[i];
    const XrPosef& pose = view.pose;
    const float from[] = {pose.position.x,    pose.position.y,    pose.position.z,   pose.orientation.x,
                          pose.orientation.y, pose.orientation.z, pose.orientation.w};
    std::copy(std::begin(from), std::end(from), now.eyes[i]);
    const Chain& chain = chains.at(IndexOf(view.subImage.swapchain));
    // The picture shown is the last one released, not the one acquired next; 0 means that none was
    // released yet.
    now.pictures[i] = chain.last < 0 ? 0 : chain.textures[static_cast<size_t>(chain.last)];
    now.size[0] = view.subImage.imageRect.extent.width;
    now.size[1] = view.subImage.imageRect.extent.height;
  }
  return XR_SUCCESS;
}
XrResult Formats(XrSession, uint32_t room, uint32_t* count, int64_t* into) {
  return List<int64_t>({GL_SRGB8_ALPHA8, GL_RGBA8}, room, count, into);
}
XrResult CreateSwapchain(XrSession, const XrSwapchainCreateInfo* asked, XrSwapchain* made) {
  Chain chain;
  chain.textures.resize(Images);
  GLint before = 0;
  // The textures are made in the program's own GL context, so its binding is put back afterwards.
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &before);
  glGenTextures(Images, chain.textures.data());
  for (uint32_t texture : chain.textures) {
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexStorage2D(GL_TEXTURE_2D, 1, static_cast<GLenum>(asked->format), static_cast<GLsizei>(asked->width),
                   static_cast<GLsizei>(asked->height));
  }
  glBindTexture(GL_TEXTURE_2D, static_cast<GLuint>(before));
  chains.push_back(chain);
  *made = Handle<XrSwapchain>(chains.size() - 1);
  return XR_SUCCESS;
}
XrResult DestroySwapchain(XrSwapchain chain) {
  auto& textures = chains.at(IndexOf(chain)).textures;
  glDeleteTextures(static_cast<GLsizei>(textures.size()), textures.data());
  // Only the textures go; the empty chain keeps its place so that the handles of later chains
  // still fit.
  textures.clear();
  return XR_SUCCESS;
}
XrResult ChainImages(XrSwapchain chain, uint32_t room, uint32_t* count, XrSwapchainImageBaseHeader* into) {
  const auto& textures = chains.at(IndexOf(chain)).textures;
  *count = static_cast<uint32_t>(textures.size());
  auto* images = reinterpret_cast<XrSwapchainImageOpenGLKHR*>(into);
  for (uint32_t i = 0; i < room; ++i) images[i].image = textures[i];
  return XR_SUCCESS;
}
XrResult Acquire(XrSwapchain which, const XrSwapchainImageAcquireInfo*, uint32_t* image) {
  Chain& chain = chains.at(IndexOf(which));
  if (chain.held >= 0) return Wrong("a second picture is taken");
  chain.held = chain.next;
  chain.next = (chain.next + 1) % Images;
  // The wait for an earlier picture doesn't count for this one.
  chain.waited = false;
  *image = static_cast<uint32_t>(chain.held);
  return XR_SUCCESS;
}
XrResult WaitImage(XrSwapchain which, const XrSwapchainImageWaitInfo*) {
  Chain& chain = chains.at(IndexOf(which));
  if (chain.held < 0) return Wrong("nobody has taken the picture that is waited for");
  chain.waited = true;
  return XR_SUCCESS;
}
XrResult Release(XrSwapchain which, const XrSwapchainImageReleaseInfo*) {
  Chain& chain = chains.at(IndexOf(which));
  if (chain.held < 0 || !chain.waited) return Wrong("a picture is given back that wasn't waited for");
  chain.last = std::exchange(chain.held, -1);
  return XR_SUCCESS;
}

// ---- hands

XrResult CreateActionSet(XrInstance, const XrActionSetCreateInfo*, XrActionSet* made) {
  *made = Handle<XrActionSet>(0);
  return XR_SUCCESS;
}
XrResult DestroyActionSet(XrActionSet) { return XR_SUCCESS; }
XrResult CreateAction(XrActionSet, const XrActionCreateInfo* asked, XrAction* made) {
  if (attached) return XR_ERROR_ACTIONSETS_ALREADY_ATTACHED;
  actions.push_back({asked->actionName});
  *made = Handle<XrAction>(actions.size() - 1);
  return XR_SUCCESS;
}
XrResult Suggest(XrInstance, const XrInteractionProfileSuggestedBinding* all) {
  if (attached) return Wrong("bindings come after the actions were attached");
  for (uint32_t i = 0; i < all->countSuggestedBindings; ++i) {
    if (IndexOf(all->suggestedBindings[i].action) >= actions.size()) return XR_ERROR_HANDLE_INVALID;
  }
  return XR_SUCCESS;
}
XrResult Attach(XrSession, const XrSessionActionSetsAttachInfo*) {
  // Nothing sets this back, so from here on CreateAction and Suggest refuse.
  attached = true;
  return XR_SUCCESS;
}
XrResult Sync(XrSession, const XrActionsSyncInfo*) {
  if (!attached) return Wrong("actions are read that aren't attached");
  // XR_SESSION_NOT_FOCUSED is a success code, so a program that tests for errors only would go on
  // and read actions.
  return now.state == XR_SESSION_STATE_FOCUSED ? XR_SUCCESS : XR_SESSION_NOT_FOCUSED;
}
int HandIn(const XrActionStateGetInfo* which) { return paths.at(which->subactionPath).ends_with("left") ? 0 : 1; }
const std::string& NameIn(const XrActionStateGetInfo* which) { return actions.at(IndexOf(which->action)).name; }
XrResult GetBoolean(XrSession, const XrActionStateGetInfo* which, XrActionStateBoolean* into) {
  const std::string& name = NameIn(which);
  const int hand = HandIn(which);
  into->isActive = now.handsThere;
  // The names must match those the program gives its actions. menu exists on the left hand only,
  // and an unknown name reads as not pressed.
  into->currentState = name == "primary"     ? now.primary[hand]
                       : name == "secondary" ? now.secondary[hand]
                                             : name == "menu" && hand == 0 && now.menu;
  return XR_SUCCESS;
}
XrResult GetFloat(XrSession, const XrActionStateGetInfo* which, XrActionStateFloat* into) {
  into->isActive = now.handsThere;
  into->currentState = (NameIn(which) == "trigger" ? now.trigger : now.grip)[HandIn(which)];
  return XR_SUCCESS;
}
XrResult GetVector(XrSession, const XrActionStateGetInfo* which, XrActionStateVector2f* into) {
  const float(&stick)[2] = now.stick[HandIn(which)];
  into->isActive = now.handsThere;
  into->currentState = {stick[0], stick[1]};
  return XR_SUCCESS;
}
XrResult GetPose(XrSession, const XrActionStateGetInfo*, XrActionStatePose* into) {
  // Only tells whether the hands are there; the pose itself comes from LocateSpace.
  into->isActive = now.handsThere;
  return XR_SUCCESS;
}
XrResult Buzz(XrSession, const XrHapticActionInfo*, const XrHapticBaseHeader* what) {
  // Nanoseconds to seconds: 50000000 becomes 0.05.
  now.buzzed = static_cast<float>(reinterpret_cast<const XrHapticVibration*>(what)->duration) / 1e9f;
  return XR_SUCCESS;
}

XrResult FindFunction(XrInstance, const char* name, PFN_xrVoidFunction* into) {
  // Built on the first call and kept. A function that is missing here is reported as unsupported,
  // so each new one must be added.
  static const std::map<std::string, PFN_xrVoidFunction> all = [] {
    std::map<std::string, PFN_xrVoidFunction> made;
    const auto add = [&](const char* key, auto* function) {
      // The cast drops the signature, so the compiler can't notice when one differs from what
      // OpenXR declares under that name.
      made[key] = reinterpret_cast<PFN_xrVoidFunction>(function);
    };
    add("xrGetInstanceProcAddr", &FindFunction);
    add("xrEnumerateInstanceExtensionProperties", &Extensions);
    add("xrCreateInstance", &CreateInstance);
    add("xrDestroyInstance", &DestroyInstance);
    add("xrGetInstanceProperties", &InstanceProperties);
    add("xrResultToString", &ResultToString);
    add("xrGetSystem", &GetSystem);
    add("xrGetSystemProperties", &SystemProperties);
    add("xrGetOpenGLGraphicsRequirementsKHR", &Requirements);
    add("xrEnumerateViewConfigurations", &ViewKinds);
    add("xrEnumerateViewConfigurationViews", &ViewSizes);
    add("xrEnumerateEnvironmentBlendModes", &BlendModes);
    add("xrStringToPath", &StringToPath);
    add("xrPathToString", &PathToString);
    add("xrCreateSession", &CreateSession);
    add("xrDestroySession", &DestroySession);
    add("xrBeginSession", &BeginSession);
    add("xrEndSession", &EndSession);
    add("xrPollEvent", &PollEvent);
    add("xrEnumerateReferenceSpaces", &SpaceKinds);
    add("xrCreateReferenceSpace", &CreateReferenceSpace);
    add("xrCreateActionSpace", &CreateActionSpace);
    add("xrDestroySpace", &DestroySpace);
    add("xrLocateSpace", &LocateSpace);
    add("xrLocateViews", &LocateViews);
    add("xrWaitFrame", &WaitFrame);
    add("xrBeginFrame", &BeginFrame);
    add("xrEndFrame", &EndFrame);
    add("xrEnumerateSwapchainFormats", &Formats);
    add("xrCreateSwapchain", &CreateSwapchain);
    add("xrDestroySwapchain", &DestroySwapchain);
    add("xrEnumerateSwapchainImages", &ChainImages);
    add("xrAcquireSwapchainImage", &Acquire);
    add("xrWaitSwapchainImage", &WaitImage);
    add("xrReleaseSwapchainImage", &Release);
    add("xrCreateActionSet", &CreateActionSet);
    add("xrDestroyActionSet", &DestroyActionSet);
    add("xrCreateAction", &CreateAction);
    add("xrSuggestInteractionProfileBindings", &Suggest);
    add("xrAttachSessionActionSets", &Attach);
    add("xrSyncActions", &Sync);
    add("xrGetActionStateBoolean", &GetBoolean);
    add("xrGetActionStateFloat", &GetFloat);
    add("xrGetActionStateVector2f", &GetVector);
    add("xrGetActionStatePose", &GetPose);
    add("xrApplyHapticFeedback", &Buzz);
    return made;
  }();
  const auto found = all.find(name);
  *into = found == all.end() ? nullptr : found->second;
  return *into ? XR_SUCCESS : XR_ERROR_FUNCTION_UNSUPPORTED;
}

// How a loader and a runtime agree on each other.
struct Asked {
  // The fields must lie exactly as the loader lays them out, since it passes a pointer to its own
  // structure; so must those of Answer.
  int kind;
  uint32_t version;
  size_t size;
  uint32_t least, most;
  XrVersion leastApi, mostApi;
};
struct Answer {
  int kind;
  uint32_t version;
  size_t size;
  uint32_t interfaceVersion;
  XrVersion apiVersion;
  PFN_xrGetInstanceProcAddr find;
};

}  // namespace

// The loader looks for this exact name in the library. Through find it then reaches the other
// functions by name.
extern "C" __attribute__((visibility("default"))) XrResult xrNegotiateLoaderRuntimeInterface(const Asked* asked,
                                                                                             Answer* answer) {
  // The one interface version spoken here is 1, so it must lie within least and most: 1 to 1
  // passes, 2 to 3 doesn't.
  if (!asked || !answer || asked->least > 1 || asked->most < 1) return XR_ERROR_INITIALIZATION_FAILED;
  answer->interfaceVersion = 1;
  answer->apiVersion = XR_CURRENT_API_VERSION;
  answer->find = &FindFunction;
  return XR_SUCCESS;
}
