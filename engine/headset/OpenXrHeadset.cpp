/*
 * Drives a headset through OpenXR with pictures drawn in OpenGL. Find makes the instance, then
 * Begin makes the session, a swapchain for each eye and the actions of the hands. In a frame, Wait
 * hears events and gets the frame's time, Report locates head and hands for that time, Eyes begins
 * the frame and gives the views, and Shown copies the drawn pictures over and ends it. A frame
 * that was begun must be ended, also when nothing is drawn. The waiting happens on a second
 * thread; the other calls stay on the thread that owns the OpenGL context.
 */
#include "engine/headset/OpenXrHeadset.h"

#include "engine/device/Device.h"

// These headers define names of X that would get in the way of ours.
#include <epoxy/egl.h>
#include <epoxy/gl.h>
#include <epoxy/glx.h>

#define XR_USE_GRAPHICS_API_OPENGL
#define XR_USE_PLATFORM_EGL
#define XR_USE_PLATFORM_XLIB
#include <openxr/openxr.h>
#include <openxr/openxr_platform.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#undef None
#undef Always

namespace {

// No turn and no shift: the first four numbers are the quaternion x, y, z, w.
constexpr XrPosef Origin{{0, 0, 0, 1}, {0, 0, 0}};

// OpenXR recognises a structure by its `type` and refuses one without it. The braces set the rest
// to zero, which also ends the `next` chain.
template <class T>
T Of(XrStructureType type) {
  T made{};
  made.type = type;
  return made;
}

// Runtimes count z towards the wearer, we count it ahead.
HeadsetPose Ours(const XrPosef& pose) {
  // Mirroring z turns rotations about x and y the other way round, while those about z stay. A
  // point at (1, 1.7, -2) becomes (1, 1.7, 2), two metres ahead.
  return {{pose.position.x, pose.position.y, -pose.position.z},
          {-pose.orientation.x, -pose.orientation.y, pose.orientation.z, pose.orientation.w}};
}

// Without both flags the numbers in the pose mean nothing, even if the call succeeded.
bool Knows(const XrSpaceLocation& place) {
  constexpr XrSpaceLocationFlags Both = XR_SPACE_LOCATION_POSITION_VALID_BIT | XR_SPACE_LOCATION_ORIENTATION_VALID_BIT;
  return (place.locationFlags & Both) == Both;
}

// Waits for frames beside the program: a runtime may stop them for minutes while nobody wears the headset, and the line
// to the room must live on.
class FrameWaiter {
 public:
  explicit FrameWaiter(XrSession session) : session_(session), thread_([this] { Run(); }) {}
  // The join lasts until a running xrWaitFrame returns. The session must therefore outlive the
  // waiter.
  ~FrameWaiter() {
    {
      std::lock_guard lock(mutex_);
      ends_ = true;
    }
    changed_.notify_all();
    thread_.join();
  }
  // The next frame, or none if it isn't due within this time; then the wait goes on.
  std::optional<XrFrameState> Next(std::chrono::milliseconds patience) {
    // A question stays open from the first call until its answer is taken. If patience runs out,
    // `asked_` remains set, so the next call joins the same wait instead of starting another.
    std::unique_lock lock(mutex_);
    if (!asked_) {
      asked_ = true;
      changed_.notify_all();
    }
    if (!changed_.wait_for(lock, patience, [this] { return answer_.has_value(); })) return {};
    // Only now may the thread be asked again, by the next call. So no second xrWaitFrame starts
    // while the caller hasn't got the first frame.
    asked_ = false;
    return std::exchange(answer_, std::nullopt);
  }

 private:
  void Run() {
    std::unique_lock lock(mutex_);
    while (true) {
      // With `!answer_` the thread rests after an answer until that has been fetched; `asked_`
      // alone would still be true then and send it into another wait.
      changed_.wait(lock, [this] { return ends_ || (asked_ && !answer_); });
      if (ends_) return;
      // xrWaitFrame may block for long. If the lock were held meanwhile, Next couldn't return when
      // its patience ends.
      lock.unlock();
      auto frame = Of<XrFrameState>(XR_TYPE_FRAME_STATE);
      const XrResult result = xrWaitFrame(session_, nullptr, &frame);
      lock.lock();
      // The question is withdrawn without an answer: Next runs out its patience and a later call
      // asks again. A runtime that keeps failing is thus asked at most once for each call of Next.
      if (XR_FAILED(result)) {
        asked_ = false;
        continue;
      }
      answer_ = frame;
      changed_.notify_all();
    }
  }
  XrSession session_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::optional<XrFrameState> answer_;
  bool asked_ = false, ends_ = false;
  // Last, since members are made in this order: Run uses the mutex, the condition and the flags at
  // once.
  std::thread thread_;
};

}  // namespace

// All that belongs to the runtime, and where the session stands. Handles start as null, so End can
// clean up after a start that stopped halfway.
struct OpenXrHeadset::Runtime {
  XrInstance instance = XR_NULL_HANDLE;
  XrSystemId system = XR_NULL_SYSTEM_ID;
  XrSession session = XR_NULL_HANDLE;
  XrSpace room = XR_NULL_HANDLE, head = XR_NULL_HANDLE;
  // `egl` decides how the session gets the OpenGL context; `floor` says that the room is measured
  // from the floor.
  bool egl = false, floor = false;
  XrSessionState state = XR_SESSION_STATE_UNKNOWN;
  // `runs` holds between the begin and the end of the session, which may happen several times.
  // `lost` is final: nothing sets it back, and Wait, Eyes and Report then do without the runtime.
  bool runs = false, lost = false, anew = false;

  std::unique_ptr<FrameWaiter> waiter;
  std::optional<XrFrameState> frame;  // that is to be drawn
  bool begun = false;                 // its pictures are on their way
  // The time for which head and hands are located: when the latest frame is expected on the
  // display. It is 0 until the first frame comes.
  XrTime now = 0;

  struct Chain {
    XrSwapchain chain = XR_NULL_HANDLE;
    std::vector<XrSwapchainImageOpenGLKHR> images;
    int width = 0, height = 0;
    // A framebuffer of OpenGL. The swapchain's textures are attached to it in turn.
    uint32_t frame = 0;  // to copy into
  };
  // These three go by the same index, one entry for each eye. The views stay in the runtime's
  // coordinates, because EndFrame hands them back; `eyes` holds the converted ones.
  std::vector<Chain> chains;
  std::vector<XrView> views;
  std::vector<HeadsetEye> eyes;

  XrActionSet actions = XR_NULL_HANDLE;
  XrAction place = XR_NULL_HANDLE, aim = XR_NULL_HANDLE, buzz = XR_NULL_HANDLE;
  struct Control {
    XrAction action = XR_NULL_HANDLE;
  } trigger, grip, stick, stickClick, primary, secondary, menu;
  // Index 0 is left and 1 is right, as Buzz counts on when it casts a Hand.
  XrPath hands[2] = {};
  XrSpace places[2] = {}, aims[2] = {};

  // Success includes codes other than XR_SUCCESS, so callers that care about those compare for
  // themselves. A lost instance or session is noted here, whichever call meets it first. Names of
  // results need an instance; before there is one, the log says "unknown".
  bool Fine(XrResult result, const char* what) {
    if (XR_SUCCEEDED(result)) return true;
    if (result == XR_ERROR_INSTANCE_LOST || result == XR_ERROR_SESSION_LOST) lost = true;
    char name[XR_MAX_RESULT_STRING_SIZE] = "unknown";
    if (instance) xrResultToString(instance, result, name);
    Log::Warning(std::string("[OpenXrHeadset] ") + what + ": " + name);
    return false;
  }
  XrPath Path(const std::string& text) {
    XrPath path = XR_NULL_PATH;
    xrStringToPath(instance, text.c_str(), &path);
    return path;
  }

  bool MakeInstance();
  bool MakeSession();
  bool MakePictures();
  bool MakeActions();
  void AddAction(XrAction& action, const char* name, const char* shown, XrActionType type);
  void Suggest(const char* profile, std::initializer_list<std::pair<XrAction, const char*>> controls);
  void HearEvents();
  void Follow(XrSessionState next);
  void EndFrame(bool withPictures);
  void End();
  Controller Read(int hand);
  ~Runtime() { End(); }
};

// ---- finding one

bool OpenXrHeadset::Runtime::MakeInstance() {
  // The last 0 keeps a value that the environment has already. It has to be set before the loader
  // is first called, just below.
  setenv("XR_LOADER_DEBUG", "none", 0);  // a machine without a runtime is no fault
  uint32_t count = 0;
  if (XR_FAILED(xrEnumerateInstanceExtensionProperties(nullptr, 0, &count, nullptr))) {
    Log::Info("[OpenXrHeadset] No runtime for headsets is installed");
    return false;
  }
  // The first call, with room for none, only gave the count. The second fills the list, whose
  // entries must carry their type beforehand.
  std::vector<XrExtensionProperties> known(count, Of<XrExtensionProperties>(XR_TYPE_EXTENSION_PROPERTIES));
  xrEnumerateInstanceExtensionProperties(nullptr, count, &count, known.data());
  const auto has = [&](const char* name) {
    return std::ranges::any_of(known, [&](const auto& one) { return std::string_view(one.extensionName) == name; });
  };
  std::vector<const char*> wanted{XR_KHR_OPENGL_ENABLE_EXTENSION_NAME};
  if (!has(wanted[0])) {
    Log::Warning("[OpenXrHeadset] The runtime takes no pictures drawn with OpenGL");
    return false;
  }
  // Optional, unlike the one for OpenGL: without it the session can still be bound through GLX.
  egl = has(XR_MNDX_EGL_ENABLE_EXTENSION_NAME);
  if (egl) wanted.push_back(XR_MNDX_EGL_ENABLE_EXTENSION_NAME);
  auto asked = Of<XrInstanceCreateInfo>(XR_TYPE_INSTANCE_CREATE_INFO);
  std::snprintf(asked.applicationInfo.applicationName, XR_MAX_APPLICATION_NAME_SIZE, "Quelt");
  asked.applicationInfo.apiVersion = XR_MAKE_VERSION(1, 0, 0);
  asked.enabledExtensionCount = static_cast<uint32_t>(wanted.size());
  asked.enabledExtensionNames = wanted.data();
  if (!Fine(xrCreateInstance(&asked, &instance), "no runtime answers")) return false;
  // An installed runtime may have no headset connected. The start then ends here, and the
  // destructor of Runtime gives the instance back.
  auto worn = Of<XrSystemGetInfo>(XR_TYPE_SYSTEM_GET_INFO);
  worn.formFactor = XR_FORM_FACTOR_HEAD_MOUNTED_DISPLAY;
  return Fine(xrGetSystem(instance, &worn, &system), "no headset is there");
}

std::unique_ptr<OpenXrHeadset> OpenXrHeadset::Find() {
  auto runtime = std::make_unique<Runtime>();
  if (!runtime->MakeInstance()) return {};
  return std::unique_ptr<OpenXrHeadset>(new OpenXrHeadset(std::move(runtime)));
}

OpenXrHeadset::OpenXrHeadset(std::unique_ptr<Runtime> runtime) : runtime_(std::move(runtime)) {}
OpenXrHeadset::~OpenXrHeadset() = default;
// Known as soon as Find has returned, so that the window can be made to fit before Begin: without
// the EGL extension, MakeSession accepts nothing but a current GLX context.
bool OpenXrHeadset::WantsGlx() const { return !runtime_->egl; }

// In this order, as pictures and actions need the session. The first failure stops the rest; what
// was made until then goes with the Runtime.
bool OpenXrHeadset::Begin() { return runtime_->MakeSession() && runtime_->MakePictures() && runtime_->MakeActions(); }

bool OpenXrHeadset::Runtime::MakeSession() {
  // A function of an extension has to be fetched by name. OpenXR demands this call before a
  // session is made and refuses the session otherwise, so it is needed although its answer isn't
  // used.
  PFN_xrGetOpenGLGraphicsRequirementsKHR requirements = nullptr;
  xrGetInstanceProcAddr(instance, "xrGetOpenGLGraphicsRequirementsKHR",
                        reinterpret_cast<PFN_xrVoidFunction*>(&requirements));
  auto needs = Of<XrGraphicsRequirementsOpenGLKHR>(XR_TYPE_GRAPHICS_REQUIREMENTS_OPENGL_KHR);
  if (!requirements || !Fine(requirements(instance, system, &needs), "its needs are unknown")) return false;

  auto asked = Of<XrSessionCreateInfo>(XR_TYPE_SESSION_CREATE_INFO);
  asked.systemId = system;
  // Both live here rather than in the branches, since `asked.next` points to one of them until
  // xrCreateSession has read it.
  auto byEgl = Of<XrGraphicsBindingEGLMNDX>(XR_TYPE_GRAPHICS_BINDING_EGL_MNDX);
  auto byGlx = Of<XrGraphicsBindingOpenGLXlibKHR>(XR_TYPE_GRAPHICS_BINDING_OPENGL_XLIB_KHR);
  // The session gets the context that is current on this thread, so Begin must be called where the
  // program draws.
  if (egl && eglGetCurrentContext() != EGL_NO_CONTEXT) {
    byEgl.getProcAddress = reinterpret_cast<decltype(byEgl.getProcAddress)>(eglGetProcAddress);
    byEgl.display = eglGetCurrentDisplay();
    byEgl.context = eglGetCurrentContext();
    // The binding also wants the config of the context. Its number is asked for first, and
    // choosing by that number yields this one config.
    EGLint number = 0, count = 0;
    eglQueryContext(byEgl.display, byEgl.context, EGL_CONFIG_ID, &number);
    const EGLint same[] = {EGL_CONFIG_ID, number, EGL_NONE};
    eglChooseConfig(byEgl.display, same, &byEgl.config, 1, &count);
    asked.next = &byEgl;
  } else if (!egl && Device::Window() && glXGetCurrentContext()) {
    byGlx.xDisplay = glXGetCurrentDisplay();
    byGlx.glxContext = glXGetCurrentContext();
    byGlx.glxDrawable = glXGetCurrentDrawable();
    asked.next = &byGlx;
  } else {
    Log::Warning("[OpenXrHeadset] The window draws in a way that the runtime can't take");
    return false;
  }
  if (!Fine(xrCreateSession(instance, &asked, &session), "no session")) return false;

  uint32_t count = 0;
  xrEnumerateReferenceSpaces(session, 0, &count, nullptr);
  std::vector<XrReferenceSpaceType> kinds(count);
  xrEnumerateReferenceSpaces(session, count, &count, kinds.data());
  // A stage has its origin on the floor. Without one the local space serves, whose heights count
  // from where the head was at the start, and Report says so in `knowsFloor`.
  floor = std::ranges::find(kinds, XR_REFERENCE_SPACE_TYPE_STAGE) != kinds.end();
  auto space = Of<XrReferenceSpaceCreateInfo>(XR_TYPE_REFERENCE_SPACE_CREATE_INFO);
  space.poseInReferenceSpace = Origin;
  space.referenceSpaceType = floor ? XR_REFERENCE_SPACE_TYPE_STAGE : XR_REFERENCE_SPACE_TYPE_LOCAL;
  if (!Fine(xrCreateReferenceSpace(session, &space, &room), "no place in the room")) return false;
  // The view space moves with the head; Report locates it within `room` to get the head's pose.
  space.referenceSpaceType = XR_REFERENCE_SPACE_TYPE_VIEW;
  return Fine(xrCreateReferenceSpace(session, &space, &head), "no place of the head");
}

// ---- pictures

bool OpenXrHeadset::Runtime::MakePictures() {
  uint32_t count = 0;
  constexpr auto Stereo = XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO;
  xrEnumerateViewConfigurationViews(instance, system, Stereo, 0, &count, nullptr);
  // As many as the runtime has views for stereo. The sizes, chains, eyes and views made below all
  // follow this count.
  std::vector<XrViewConfigurationView> sizes(count, Of<XrViewConfigurationView>(XR_TYPE_VIEW_CONFIGURATION_VIEW));
  if (!Fine(xrEnumerateViewConfigurationViews(instance, system, Stereo, count, &count, sizes.data()), "no eyes") ||
      count == 0)
    return false;
  uint32_t formats = 0;
  xrEnumerateSwapchainFormats(session, 0, &formats, nullptr);
  std::vector<int64_t> known(formats);
  xrEnumerateSwapchainFormats(session, formats, &formats, known.data());
  // Our pictures hold colours for displays, as this format says.
  const bool display = std::ranges::find(known, GL_SRGB8_ALPHA8) != known.end();
  if (!display && std::ranges::find(known, GL_RGBA8) == known.end()) {
    Log::Warning("[OpenXrHeadset] The runtime takes no pictures of 8 bits a colour");
    return false;
  }
  for (const XrViewConfigurationView& size : sizes) {
    Chain chain;
    auto asked = Of<XrSwapchainCreateInfo>(XR_TYPE_SWAPCHAIN_CREATE_INFO);
    // The pictures are attached to a framebuffer and filled by a copy, and both uses have to be
    // announced.
    asked.usageFlags = XR_SWAPCHAIN_USAGE_COLOR_ATTACHMENT_BIT | XR_SWAPCHAIN_USAGE_TRANSFER_DST_BIT;
    asked.format = display ? GL_SRGB8_ALPHA8 : GL_RGBA8;
    // A single sample is enough, as the smoothing happens in our own target, which is resolved
    // before the copy. With an array size of 1, each eye has a swapchain to itself.
    asked.sampleCount = asked.faceCount = asked.arraySize = asked.mipCount = 1;
    asked.width = size.recommendedImageRectWidth;
    asked.height = size.recommendedImageRectHeight;
    if (!Fine(xrCreateSwapchain(session, &asked, &chain.chain), "no pictures")) return false;
    chain.width = static_cast<int>(asked.width);
    chain.height = static_cast<int>(asked.height);
    uint32_t images = 0;
    xrEnumerateSwapchainImages(chain.chain, 0, &images, nullptr);
    chain.images.resize(images, Of<XrSwapchainImageOpenGLKHR>(XR_TYPE_SWAPCHAIN_IMAGE_OPENGL_KHR));
    if (!Fine(xrEnumerateSwapchainImages(chain.chain, images, &images,
                                         reinterpret_cast<XrSwapchainImageBaseHeader*>(chain.images.data())),
              "no pictures"))
      return false;
    glGenFramebuffers(1, &chain.frame);
    TargetOptions options;
    options.samples = 4;
    // Exactly as large as the swapchain's pictures, so that EndFrame can copy pixel by pixel.
    eyes.push_back({.target = Make<RenderTarget>(chain.width, chain.height, options)});
    eyes.back().target->name = "Eye of the headset";
    chains.push_back(std::move(chain));
  }
  views.resize(count, Of<XrView>(XR_TYPE_VIEW));
  return true;
}

bool OpenXrHeadset::Wait() {
  Runtime& now = *runtime_;
  // First of all, since an event may begin or stop the session, and the lines below depend on
  // that.
  now.HearEvents();
  if (!now.runs || now.lost) return false;
  // OpenXR expects each frame that was waited for to be begun before the next is given out;
  // another wait could block.
  if (now.frame) return true;  // the last one wasn't drawn
  if (!now.waiter) now.waiter = std::make_unique<FrameWaiter>(now.session);
  // If none comes within 100 milliseconds, the answer is still true: the program goes on without
  // pictures, about ten rounds a second, and the wait continues beside it. `now` then keeps the
  // time of the last frame.
  now.frame = now.waiter->Next(std::chrono::milliseconds(100));
  if (now.frame) now.now = now.frame->predictedDisplayTime;
  return true;
}

std::span<const HeadsetEye> OpenXrHeadset::Eyes() {
  Runtime& now = *runtime_;
  if (!now.frame || now.lost) return {};
  // From a successful begin on, the frame must be ended: below if there is nothing to draw,
  // otherwise by Shown. After a failed one it is dropped, so that Wait can ask for the next.
  if (!now.Fine(xrBeginFrame(now.session, nullptr), "no frame begins")) {
    now.frame.reset();
    return {};
  }
  now.begun = true;
  auto from = Of<XrViewLocateInfo>(XR_TYPE_VIEW_LOCATE_INFO);
  from.viewConfigurationType = XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO;
  from.displayTime = now.frame->predictedDisplayTime;
  from.space = now.room;
  auto state = Of<XrViewState>(XR_TYPE_VIEW_STATE);
  uint32_t count = 0;
  constexpr XrViewStateFlags Both = XR_VIEW_STATE_POSITION_VALID_BIT | XR_VIEW_STATE_ORIENTATION_VALID_BIT;
  // Where the runtime doesn't want pictures, for example while they can't be seen, drawing is
  // spared. The frame still ends, just without a layer.
  const bool located = now.frame->shouldRender &&
                       now.Fine(xrLocateViews(now.session, &from, &state, static_cast<uint32_t>(now.views.size()),
                                              &count, now.views.data()),
                                "the eyes are nowhere");
  if (!located || (state.viewStateFlags & Both) != Both) {
    now.EndFrame(false);
    return {};
  }
  for (size_t i = 0; i < now.eyes.size(); ++i) {
    const XrFovf& sees = now.views[i].fov;
    HeadsetEye& eye = now.eyes[i];
    eye.pose = Ours(now.views[i].pose);
    // The angles are in radians and have signs: -0.785 to the left, 45 degrees, becomes about -1.
    // Turning z round leaves left, right, up and down as they are.
    eye.left = std::tan(sees.angleLeft);
    eye.right = std::tan(sees.angleRight);
    eye.below = std::tan(sees.angleDown);
    eye.above = std::tan(sees.angleUp);
  }
  return now.eyes;
}

void OpenXrHeadset::Shown() {
  // After an Eyes that gave none, the frame has ended already or was never begun, and nothing is
  // left to do.
  if (runtime_->begun) runtime_->EndFrame(true);
}

// Needs a frame that has been begun. Whatever goes wrong with the pictures, it still calls
// xrEndFrame and forgets the frame, so that Wait can go on to the next one.
void OpenXrHeadset::Runtime::EndFrame(bool withPictures) {
  std::vector<XrCompositionLayerProjectionView> pictures;
  for (size_t i = 0; i < chains.size() && withPictures; ++i) {
    Chain& chain = chains[i];
    uint32_t image = 0;
    auto patience = Of<XrSwapchainImageWaitInfo>(XR_TYPE_SWAPCHAIN_IMAGE_WAIT_INFO);
    patience.timeout = XR_INFINITE_DURATION;
    // The runtime prescribes the order: acquire tells which picture is next, wait lasts until the
    // display no longer reads it, and only then may it be written.
    if (!Fine(xrAcquireSwapchainImage(chain.chain, nullptr, &image), "no picture is free") ||
        !Fine(xrWaitSwapchainImage(chain.chain, &patience), "no picture is free")) {
      withPictures = false;
      break;
    }
    RenderTarget& drawn = *eyes[i].target;
    // The target has several samples a pixel; a copy needs them merged into the readable one
    // first.
    drawn.Resolve();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, drawn.readable());
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, chain.frame);
    glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, chain.images[image].image, 0);
    glBlitFramebuffer(0, 0, chain.width, chain.height, 0, 0, chain.width, chain.height, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    // The binds above changed the framebuffers directly through OpenGL. Device gets its target
    // back before any other drawing goes on.
    Device::RestoreTarget();
    // It must be released before xrEndFrame, which shows the picture released last.
    xrReleaseSwapchainImage(chain.chain, nullptr);
    auto picture = Of<XrCompositionLayerProjectionView>(XR_TYPE_COMPOSITION_LAYER_PROJECTION_VIEW);
    // The pose that it was drawn for, unconverted. From it the runtime can correct the picture for
    // how the head has moved since.
    picture.pose = views[i].pose;
    picture.fov = views[i].fov;
    picture.subImage.swapchain = chain.chain;
    picture.subImage.imageRect.extent = {chain.width, chain.height};
    pictures.push_back(picture);
  }
  auto layer = Of<XrCompositionLayerProjection>(XR_TYPE_COMPOSITION_LAYER_PROJECTION);
  layer.space = room;
  layer.viewCount = static_cast<uint32_t>(pictures.size());
  layer.views = pictures.data();
  const auto* layers = reinterpret_cast<const XrCompositionLayerBaseHeader*>(&layer);
  auto end = Of<XrFrameEndInfo>(XR_TYPE_FRAME_END_INFO);
  end.displayTime = frame->predictedDisplayTime;
  end.environmentBlendMode = XR_ENVIRONMENT_BLEND_MODE_OPAQUE;
  // A layer for stereo needs a picture for every eye. If one is missing, no layer is sent at all,
  // and this frame stays empty.
  end.layerCount = withPictures && !pictures.empty() ? 1 : 0;
  end.layers = &layers;
  Fine(xrEndFrame(session, &end), "the frame doesn't end");
  frame.reset();
  begun = false;
}

// ---- hands

void OpenXrHeadset::Runtime::AddAction(XrAction& action, const char* name, const char* shown, XrActionType type) {
  auto asked = Of<XrActionCreateInfo>(XR_TYPE_ACTION_CREATE_INFO);
  std::snprintf(asked.actionName, XR_MAX_ACTION_NAME_SIZE, "%s", name);
  std::snprintf(asked.localizedActionName, XR_MAX_LOCALIZED_ACTION_NAME_SIZE, "%s", shown);
  asked.actionType = type;
  asked.countSubactionPaths = 2;
  asked.subactionPaths = hands;
  Fine(xrCreateAction(actions, &asked, &action), name);
}

// A path that begins with "*" stands for both hands.
void OpenXrHeadset::Runtime::Suggest(const char* profile,
                                     std::initializer_list<std::pair<XrAction, const char*>> controls) {
  std::vector<XrActionSuggestedBinding> all;
  for (const auto& [action, control] : controls) {
    const std::string_view path = control;
    if (path[0] != '*') {
      all.push_back({action, Path("/user/hand/" + std::string(path))});
      continue;
    }
    for (const char* side : {"left", "right"})
      all.push_back({action, Path("/user/hand/" + std::string(side) + std::string(path.substr(1)))});
  }
  auto suggested = Of<XrInteractionProfileSuggestedBinding>(XR_TYPE_INTERACTION_PROFILE_SUGGESTED_BINDING);
  suggested.interactionProfile = Path(profile);
  suggested.countSuggestedBindings = static_cast<uint32_t>(all.size());
  suggested.suggestedBindings = all.data();
  // A further call for the same profile would replace this list, and one path that the profile
  // doesn't know rejects all of it. So each profile gets its whole list in one call; a rejected
  // one is logged and the others still count.
  Fine(xrSuggestInteractionProfileBindings(instance, &suggested), profile);
}

bool OpenXrHeadset::Runtime::MakeActions() {
  hands[0] = Path("/user/hand/left");
  hands[1] = Path("/user/hand/right");
  auto set = Of<XrActionSetCreateInfo>(XR_TYPE_ACTION_SET_CREATE_INFO);
  std::snprintf(set.actionSetName, XR_MAX_ACTION_SET_NAME_SIZE, "hands");
  std::snprintf(set.localizedActionSetName, XR_MAX_LOCALIZED_ACTION_SET_NAME_SIZE, "Hands");
  if (!Fine(xrCreateActionSet(instance, &set, &actions), "no actions")) return false;
  AddAction(place, "place", "Hand", XR_ACTION_TYPE_POSE_INPUT);
  AddAction(aim, "aim", "Pointing", XR_ACTION_TYPE_POSE_INPUT);
  AddAction(trigger.action, "trigger", "Press", XR_ACTION_TYPE_FLOAT_INPUT);
  AddAction(grip.action, "grip", "Take", XR_ACTION_TYPE_FLOAT_INPUT);
  AddAction(stick.action, "stick", "Walk and turn", XR_ACTION_TYPE_VECTOR2F_INPUT);
  AddAction(stickClick.action, "stick_click", "Stick pressed", XR_ACTION_TYPE_BOOLEAN_INPUT);
  AddAction(primary.action, "primary", "Use", XR_ACTION_TYPE_BOOLEAN_INPUT);
  AddAction(secondary.action, "secondary", "Crouch", XR_ACTION_TYPE_BOOLEAN_INPUT);
  AddAction(menu.action, "menu", "Menu", XR_ACTION_TYPE_BOOLEAN_INPUT);
  AddAction(buzz, "buzz", "Buzz", XR_ACTION_TYPE_VIBRATION_OUTPUT);
  const std::pair<XrAction, const char*> common[] = {
      {place, "*/input/grip/pose"}, {aim, "*/input/aim/pose"}, {buzz, "*/output/haptic"}};
  // This one has no analogue trigger: the runtime turns its click into 0 or 1. Grip and stick
  // aren't bound here, and Read gives 0 for them.
  Suggest("/interaction_profiles/khr/simple_controller", {common[0],
                                                          common[1],
                                                          common[2],
                                                          {trigger.action, "*/input/select/click"},
                                                          {menu.action, "left/input/menu/click"}});
  Suggest("/interaction_profiles/oculus/touch_controller", {common[0],
                                                            common[1],
                                                            common[2],
                                                            {trigger.action, "*/input/trigger/value"},
                                                            {grip.action, "*/input/squeeze/value"},
                                                            {stick.action, "*/input/thumbstick"},
                                                            {stickClick.action, "*/input/thumbstick/click"},
                                                            {primary.action, "left/input/x/click"},
                                                            {primary.action, "right/input/a/click"},
                                                            {secondary.action, "left/input/y/click"},
                                                            {secondary.action, "right/input/b/click"},
                                                            {menu.action, "left/input/menu/click"}});
  // The click of the left stick is the menu here, so `stickClick` stays unbound and reads as not
  // pressed.
  Suggest("/interaction_profiles/valve/index_controller", {common[0],
                                                           common[1],
                                                           common[2],
                                                           {trigger.action, "*/input/trigger/value"},
                                                           {grip.action, "*/input/squeeze/value"},
                                                           {stick.action, "*/input/thumbstick"},
                                                           {primary.action, "*/input/a/click"},
                                                           {secondary.action, "*/input/b/click"},
                                                           {menu.action, "left/input/thumbstick/click"}});
  // Two spaces a hand: Read takes the position from the grip and the direction from the aim.
  for (int hand = 0; hand < 2; ++hand) {
    auto space = Of<XrActionSpaceCreateInfo>(XR_TYPE_ACTION_SPACE_CREATE_INFO);
    space.subactionPath = hands[hand];
    space.poseInActionSpace = Origin;
    space.action = place;
    if (!Fine(xrCreateActionSpace(session, &space, &places[hand]), "no hands")) return false;
    space.action = aim;
    if (!Fine(xrCreateActionSpace(session, &space, &aims[hand]), "no hands")) return false;
  }
  // Comes last: once the set is attached, OpenXR accepts no more actions in it and no more
  // suggestions.
  auto attached = Of<XrSessionActionSetsAttachInfo>(XR_TYPE_SESSION_ACTION_SETS_ATTACH_INFO);
  attached.countActionSets = 1;
  attached.actionSets = &actions;
  return Fine(xrAttachSessionActionSets(session, &attached), "no actions");
}

// Gives what the latest xrSyncActions has gathered, so Report syncs before calling it.
Controller OpenXrHeadset::Runtime::Read(int hand) {
  Controller made;
  auto which = Of<XrActionStateGetInfo>(XR_TYPE_ACTION_STATE_GET_INFO);
  which.subactionPath = hands[hand];
  // `which` is shared: the hand in it stays, and each question puts in its own action. A control
  // that isn't bound or is asleep counts as not pressed.
  const auto pressed = [&](const Control& control) {
    which.action = control.action;
    auto state = Of<XrActionStateBoolean>(XR_TYPE_ACTION_STATE_BOOLEAN);
    return XR_SUCCEEDED(xrGetActionStateBoolean(session, &which, &state)) && state.isActive && state.currentState;
  };
  const auto amount = [&](const Control& control) {
    which.action = control.action;
    auto state = Of<XrActionStateFloat>(XR_TYPE_ACTION_STATE_FLOAT);
    return XR_SUCCEEDED(xrGetActionStateFloat(session, &which, &state)) && state.isActive ? state.currentState : 0.0f;
  };
  which.action = place;
  auto held = Of<XrActionStatePose>(XR_TYPE_ACTION_STATE_POSE);
  // An active pose is taken as a sign that a controller is there. Otherwise the hand is returned
  // with its defaults.
  made.connected = XR_SUCCEEDED(xrGetActionStatePose(session, &which, &held)) && held.isActive;
  if (!made.connected) return made;
  made.trigger = amount(trigger);
  made.grip = amount(grip);
  made.primary = pressed(primary);
  made.secondary = pressed(secondary);
  made.stickClick = pressed(stickClick);
  made.menu = pressed(menu);
  which.action = stick.action;
  auto pushed = Of<XrActionStateVector2f>(XR_TYPE_ACTION_STATE_VECTOR2F);
  if (XR_SUCCEEDED(xrGetActionStateVector2f(session, &which, &pushed)) && pushed.isActive)
    made.stick = {pushed.currentState.x, pushed.currentState.y};
  auto at = Of<XrSpaceLocation>(XR_TYPE_SPACE_LOCATION), points = at;
  // Position and direction come from different spaces, so the hand counts as tracked only if both
  // are known. Its buttons work without that.
  if (XR_SUCCEEDED(xrLocateSpace(places[hand], room, now, &at)) && Knows(at) &&
      XR_SUCCEEDED(xrLocateSpace(aims[hand], room, now, &points)) && Knows(points)) {
    made.tracked = true;
    made.position = Ours(at.pose).position;
    made.rotation = Ours(points.pose).rotation;  // a hand's forward axis is where it points
  }
  return made;
}

void OpenXrHeadset::Buzz(Hand hand, float strength, float seconds) {
  Runtime& now = *runtime_;
  if (!now.runs) return;
  auto shakes = Of<XrHapticVibration>(XR_TYPE_HAPTIC_VIBRATION);
  shakes.amplitude = strength;
  // In nanoseconds: a quarter of a second is 250,000,000.
  shakes.duration = static_cast<XrDuration>(seconds * 1e9f);
  shakes.frequency = XR_FREQUENCY_UNSPECIFIED;
  auto which = Of<XrHapticActionInfo>(XR_TYPE_HAPTIC_ACTION_INFO);
  which.action = now.buzz;
  which.subactionPath = now.hands[static_cast<int>(hand)];
  xrApplyHapticFeedback(now.session, &which, reinterpret_cast<const XrHapticBaseHeader*>(&shakes));
}

// ---- how it goes on

HeadsetReport OpenXrHeadset::Report() {
  Runtime& now = *runtime_;
  HeadsetReport report;
  // True as soon as there is a session, long before the first frame, because Headset::SetDevice
  // asks for it at the start.
  report.display = now.session != XR_NULL_HANDLE && !now.lost;
  report.knowsFloor = now.floor;
  report.anew = std::exchange(now.anew, false);
  // Without a running session and the time of a frame, nothing can be located; head and hands are
  // reported as absent.
  if (!now.runs || now.now == 0 || now.lost) return report;
  auto at = Of<XrSpaceLocation>(XR_TYPE_SPACE_LOCATION);
  // In other states the session may run while nobody sees it, and the head then doesn't count as
  // worn.
  const bool seen = now.state == XR_SESSION_STATE_VISIBLE || now.state == XR_SESSION_STATE_FOCUSED;
  if (seen && XR_SUCCEEDED(xrLocateSpace(now.head, now.room, now.now, &at)) && Knows(at)) {
    report.worn = true;
    report.head = Ours(at.pose);
  }
  // Input comes only with the focus. While the session is merely visible, say behind a menu of the
  // runtime, the head is still followed but the hands are gone.
  if (now.state != XR_SESSION_STATE_FOCUSED) return report;
  const XrActiveActionSet active{now.actions, XR_NULL_PATH};
  auto sync = Of<XrActionsSyncInfo>(XR_TYPE_ACTIONS_SYNC_INFO);
  sync.countActiveActionSets = 1;
  sync.activeActionSets = &active;
  // Compared with XR_SUCCESS itself, as XR_SESSION_NOT_FOCUSED also counts as a success but brings
  // no fresh input.
  if (xrSyncActions(now.session, &sync) != XR_SUCCESS) return report;
  for (int hand = 0; hand < 2; ++hand) report.hands[hand] = now.Read(hand);
  return report;
}

void OpenXrHeadset::Runtime::HearEvents() {
  while (instance && !lost) {
    // Made anew for each poll, since the runtime overwrites the type with that of the event. An
    // empty queue gives a success code too, hence the comparison below.
    auto event = Of<XrEventDataBuffer>(XR_TYPE_EVENT_DATA_BUFFER);
    if (xrPollEvent(instance, &event) != XR_SUCCESS) return;
    if (event.type == XR_TYPE_EVENT_DATA_SESSION_STATE_CHANGED) {
      Follow(reinterpret_cast<const XrEventDataSessionStateChanged&>(event).state);
    } else if (event.type == XR_TYPE_EVENT_DATA_REFERENCE_SPACE_CHANGE_PENDING) {
      // Kept until the next Report, which passes it on once and clears it.
      anew = true;
    } else if (event.type == XR_TYPE_EVENT_DATA_INSTANCE_LOSS_PENDING) {
      Log::Warning("[OpenXrHeadset] The runtime ends");
      lost = true;
    }
  }
}

void OpenXrHeadset::Runtime::Follow(XrSessionState next) {
  state = next;
  // The runtime may go from ready to stopping and back repeatedly, as the headset is put on and
  // taken off. Each time the session is begun again, and Wait makes a new waiter.
  if (next == XR_SESSION_STATE_READY && !runs) {
    auto begin = Of<XrSessionBeginInfo>(XR_TYPE_SESSION_BEGIN_INFO);
    begin.primaryViewConfigurationType = XR_VIEW_CONFIGURATION_TYPE_PRIMARY_STEREO;
    runs = Fine(xrBeginSession(session, &begin), "the session doesn't begin");
  } else if (next == XR_SESSION_STATE_STOPPING && runs) {
    // A frame that was announced still has to be begun and ended.
    if (frame && !begun && XR_SUCCEEDED(xrBeginFrame(session, nullptr))) EndFrame(false);
    frame.reset();
    // Before the session ends, for its thread may still be inside xrWaitFrame with it.
    waiter.reset();
    xrEndSession(session);
    runs = false;
  } else if (next == XR_SESSION_STATE_EXITING || next == XR_SESSION_STATE_LOSS_PENDING) {
    Log::Info("[OpenXrHeadset] The session has ended");
    waiter.reset();
    runs = false;
    // The handles remain until End; `lost` keeps the other methods from using them.
    lost = true;
  }
}

void OpenXrHeadset::Runtime::End() {
  // A frame that was handed out but never begun is completed first, as when the session stops.
  if (frame && !begun && !lost && XR_SUCCEEDED(xrBeginFrame(session, nullptr))) EndFrame(false);
  waiter.reset();
  // The targets and framebuffers belong to OpenGL, so its context must still be current when this
  // runs.
  eyes.clear();
  for (Chain& chain : chains) {
    if (chain.frame) glDeleteFramebuffers(1, &chain.frame);
    if (chain.chain) xrDestroySwapchain(chain.chain);
  }
  chains.clear();
  // Spaces and actions aren't destroyed one by one: OpenXR destroys them together with the session
  // and the instance that they were made from.
  if (session) xrDestroySession(session);
  if (instance) xrDestroyInstance(instance);
  session = XR_NULL_HANDLE;
  instance = XR_NULL_HANDLE;
}
