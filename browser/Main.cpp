// Shows one web page for the program that has started this one. The page lies in a window that is never on the screen:
// its picture goes into shared memory, and mouse and keyboard come as commands. See engine/web/WebPage.h.
#include <gio/gio.h>
#include <glib-unix.h>
#include <gtk/gtk.h>
#include <webkit2/webkit2.h>

#include <algorithm>
#include <set>

#include "base/Command.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "engine/web/PageHost.h"

namespace {

// Commands come in through host_ and change the view or reach it as made-up input events; what the
// page does goes back through host_ as messages. Damage to the window gathers in changed_ until
// Draw may copy it. One picture is under way at a time: Draw sets waits_, and the command "seen"
// clears it. All callbacks run in the one GTK main loop, so these fields need no lock. They hold
// the object by its bare address, so it must stay where it is while the loop runs.
class Browser {
 public:
  Browser() {
    messages_ = webkit_user_content_manager_new();
    // A page posts to window.webkit.messageHandlers.quelt. The signal below must carry the same
    // name behind its ::, or Heard isn't called.
    webkit_user_content_manager_register_script_message_handler(messages_, "quelt");
    g_signal_connect(messages_, "script-message-received::quelt", G_CALLBACK(Heard), this);
    context_ = webkit_web_context_new_ephemeral();  // what one page keeps is gone with it
    // Pages come from strangers. It needs rights that some systems and containers don't give, and then shows nothing.
    if (!RunCommand({"bwrap", "--ro-bind", "/", "/", "--dev", "/dev", "--proc", "/proc", "--unshare-pid",
                     "xdg-dbus-proxy", "--version"},
                    5)
             .empty())
      webkit_web_context_set_sandbox_enabled(context_, TRUE);
    g_signal_connect(context_, "download-started", G_CALLBACK(Downloads), nullptr);
    // A view takes its context and content manager only while it is made, so both come first. The
    // sandbox, too, has to be settled before the first web process starts.
    view_ = WEBKIT_WEB_VIEW(
        g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context_, "user-content-manager", messages_, nullptr));
    WebKitSettings* settings = webkit_web_view_get_settings(view_);
    webkit_settings_set_hardware_acceleration_policy(settings, WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    webkit_settings_set_javascript_can_open_windows_automatically(settings, FALSE);
    window_ = gtk_offscreen_window_new();
    gtk_widget_set_size_request(GTK_WIDGET(view_), width_, height_);  // by which the window goes
    gtk_container_add(GTK_CONTAINER(window_), GTK_WIDGET(view_));
    // An offscreen window reports here what was painted anew; without it Draw would have nothing
    // to copy.
    g_signal_connect(window_, "damage-event", G_CALLBACK(Damaged), this);
    g_signal_connect(view_, "notify::uri", G_CALLBACK(Moved), this);
    g_signal_connect(view_, "notify::title", G_CALLBACK(Moved), this);
    g_signal_connect(view_, "load-changed", G_CALLBACK(Loading), this);
    g_signal_connect(view_, "load-failed", G_CALLBACK(Failed), this);
    g_signal_connect(view_, "load-failed-with-tls-errors", G_CALLBACK(FailedWithTls), this);
    g_signal_connect(view_, "web-process-terminated", G_CALLBACK(Crashed), this);
    g_signal_connect(view_, "permission-request", G_CALLBACK(Asked), this);
    g_signal_connect(view_, "decide-policy", G_CALLBACK(Decide), this);
    g_signal_connect(view_, "create", G_CALLBACK(OpensWindow), this);
    g_signal_connect(view_, "script-dialog", G_CALLBACK(Asks), nullptr);
    // TRUE ends the handling of the signal, so no menu and, below, no print dialog opens.
    g_signal_connect(view_, "context-menu", G_CALLBACK(Handled), nullptr);
    g_signal_connect(view_, "print", G_CALLBACK(Handled), nullptr);
    gtk_widget_show_all(window_);
    // This comes after the window is shown, as Event needs the view's GdkWindow, which exists from
    // then on. G_IO_HUP wakes the loop when the other side hangs up, so that Commands can look at
    // over().
    g_unix_fd_add(host_.descriptor(), static_cast<GIOCondition>(G_IO_IN | G_IO_HUP), Commands, this);
  }

 private:
  // Each command is tried on its own: one that throws is dropped and the next still runs, and no
  // exception travels through GLib's C code. The end is looked at after the commands, so the last
  // ones heard are still carried out. FALSE takes the descriptor out of the loop.
  static gboolean Commands(int, GIOCondition, void* self) {
    auto& browser = *static_cast<Browser*>(self);
    for (const Json& command : browser.host_.Hear()) {
      try {
        browser.Do(command);
      } catch (const std::exception&) {  // a command that lacks something
      }
    }
    if (!browser.host_.over()) return TRUE;
    gtk_main_quit();
    return FALSE;
  }

  // Handles what concerns the page and its picture. Other names go on to Use, which passes over
  // those it doesn't know.
  void Do(const Json& command) {
    const std::string what = command.at("do");
    if (what == "open") {
      const std::string address = command.at("address");
      // Decide would drop such an address without a word; checked here, the program hears why
      // nothing opens.
      if (!IsPage(address)) return host_.Tell({{"failed", "this is no address of a page"}});
      webkit_web_view_load_uri(view_, address.c_str());
    } else if (what == "seen") {
      // The last picture has been read, so its memory may be written again. What was damaged
      // meanwhile is in changed_ and goes out at once, as one rectangle.
      waits_ = false;
      Draw();
    } else if (what == "show") {
      shown_ = command.at("shown");
      shown_ ? gtk_widget_show(window_) : gtk_widget_hide(window_);
      // After a pause the whole picture is sent, whatever part was painted last.
      if (shown_) changed_ = {0, 0, width_, height_};
      Draw();
    } else if (what == "sound") {
      webkit_web_view_set_is_muted(view_, !command.at("on").get<bool>());
    } else if (what == "size") {
      // Draw writes width_ times height_ pixels into the shared memory, so both must stay within
      // PageHost's limits. A width of 5 becomes 16.
      width_ = std::clamp(command.at("width").get<int>(), 16, PageHost::MostWide);
      height_ = std::clamp(command.at("height").get<int>(), 16, PageHost::MostHigh);
      gtk_widget_set_size_request(GTK_WIDGET(view_), width_, height_);
      gtk_widget_queue_resize(window_);
      // It isn't drawn here: GTK lays the window out later in the loop, and the next damage or
      // "seen" sends the whole.
      changed_ = {0, 0, width_, height_};
    } else if (what == "trust") {
      Trust(command);
    } else if (what == "scripts") {
      // The new list replaces the former one. Scripts run when a document starts, so the page that
      // is already open doesn't get them until it is loaded again.
      webkit_user_content_manager_remove_all_scripts(messages_);
      for (const std::string source : command.at("scripts")) {
        WebKitUserScript* script =
            webkit_user_script_new(source.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                   WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
        webkit_user_content_manager_add_script(messages_, script);
        // The manager holds its own reference; this gives up ours.
        webkit_user_script_unref(script);
      }
    } else if (what == "reload") {
      webkit_web_view_reload(view_);
    } else if (what == "back") {
      webkit_web_view_go_back(view_);
    } else if (what == "forward") {
      webkit_web_view_go_forward(view_);
    } else if (what == "run") {
      const std::string script = command.at("script");
      // -1 means the script ends at its null byte. Without a callback its result is dropped; a
      // script that has something to say posts to "quelt".
      webkit_web_view_evaluate_javascript(view_, script.c_str(), -1, nullptr, nullptr, nullptr, nullptr, nullptr);
    } else {
      Use(what, command);
    }
  }

  // Sets what holds for the page's own server: recording, language, and one certificate for one
  // host. Each part stands alone. Recording is off unless the command asks for it, an empty
  // language keeps the languages as they are, and an address that is empty or can't be parsed
  // leaves ownHost_ as it was.
  void Trust(const Json& command) {
    const std::string address = command.at("address"), file = command.at("certificate");
    mayRecord_ = command.value("record", false);
    if (const std::string language = command.value("language", ""); !language.empty()) {
      const char* languages[] = {language.c_str(), nullptr};
      webkit_web_context_set_preferred_languages(context_, languages);
    }
    GUri* uri = address.empty() ? nullptr : g_uri_parse(address.c_str(), G_URI_FLAGS_NONE, nullptr);
    GTlsCertificate* certificate = file.empty() ? nullptr : g_tls_certificate_new_from_file(file.c_str(), nullptr);
    if (uri && certificate)
      webkit_web_context_allow_tls_certificate_for_host(context_, certificate, g_uri_get_host(uri));
    if (uri) {
      // The host belongs to uri, so it is copied before uri is given up.
      ownHost_ = g_uri_get_host(uri);
      g_uri_unref(uri);
    }
    if (certificate) g_object_unref(certificate);
  }

  // ---- mouse and keyboard

  GdkEvent* Event(GdkEventType type) {
    GdkEvent* event = gdk_event_new(type);
    // gdk_event_free releases the event's window, so the event needs a reference of its own.
    // Without it each event would take one from the view.
    event->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(GTK_WIDGET(view_))));
    event->any.send_event = FALSE;
    GdkSeat* seat = gdk_display_get_default_seat(gtk_widget_get_display(GTK_WIDGET(view_)));
    const bool keys = type == GDK_KEY_PRESS || type == GDK_KEY_RELEASE;
    // GTK expects an event to name its device. Keys come from the keyboard, all others, touches
    // included, from the pointer.
    gdk_event_set_device(event, keys ? gdk_seat_get_keyboard(seat) : gdk_seat_get_pointer(seat));
    return event;
  }
  // Hands the event straight to the view, past any window system, and frees it: the caller must
  // not use it afterwards.
  void Send(GdkEvent* event) {
    gtk_widget_event(GTK_WIDGET(view_), event);
    gdk_event_free(event);
  }
  // No window manager gives focus to an offscreen window, so the view is told by a made-up event
  // before the first click, touch or key. Once is enough, as nothing takes the focus away again.
  void Focus() {
    if (focused_) return;
    focused_ = true;
    gtk_widget_grab_focus(GTK_WIDGET(view_));
    GdkEvent* event = Event(GDK_FOCUS_CHANGE);
    event->focus_change.in = TRUE;
    Send(event);
  }
  static gboolean Handled() { return TRUE; }  // and nothing comes of it
  // Milliseconds in 32 bits, as GDK wants them. They start again from 0 after about 49 days.
  static guint32 Now() { return static_cast<guint32>(g_get_monotonic_time() / 1000); }

  void Use(const std::string& what, const Json& command) {
    // Commands without a place, such as keys, leave both at 0 and don't use them.
    const double x = command.value("x", 0.0), y = command.value("y", 0.0);
    if (what == "point") {
      GdkEvent* event = Event(GDK_MOTION_NOTIFY);
      event->motion.time = Now();
      event->motion.x = event->motion.x_root = x;
      event->motion.y = event->motion.y_root = y;
      // The buttons held make a drag out of a plain move.
      event->motion.state = held_;
      Send(event);
    } else if (what == "press") {
      Focus();
      const int button = command.at("button"), clicks = command.value("clicks", 1);
      const bool down = command.at("down");
      const auto press = [&](GdkEventType type) {
        GdkEvent* event = Event(type);
        event->button.time = Now();
        event->button.x = event->button.x_root = x;
        event->button.y = event->button.y_root = y;
        event->button.button = static_cast<guint>(button);
        event->button.state = held_;
        Send(event);
      };
      // GDK reports a double click as a further event behind the ordinary second press. So clicks
      // == 2 sends a press and then GDK_2BUTTON_PRESS, while a release stays a single event.
      press(down ? GDK_BUTTON_PRESS : GDK_BUTTON_RELEASE);
      if (down && clicks == 2) press(GDK_2BUTTON_PRESS);
      if (down && clicks == 3) press(GDK_3BUTTON_PRESS);
      // GDK's state tells what was held before the event, so held_ changes after sending: the
      // press of button 1 carries no button, its release carries GDK_BUTTON1_MASK. Button 3 shifts
      // that mask by 2, which gives GDK_BUTTON3_MASK.
      const auto bit = static_cast<guint>(GDK_BUTTON1_MASK << (button - 1));
      held_ = down ? held_ | bit : held_ & ~bit;
    } else if (what == "touch") {
      Touch(command.at("id"), command.at("what"), x, y);
    } else if (what == "scroll") {
      GdkEvent* event = Event(GDK_SCROLL);
      event->scroll.time = Now();
      event->scroll.x = event->scroll.x_root = x;
      event->scroll.y = event->scroll.y_root = y;
      event->scroll.direction = GDK_SCROLL_SMOOTH;
      event->scroll.delta_x = command.value("across", 0.0);
      // GDK counts downwards: "up" of 1 becomes a delta of -1.
      event->scroll.delta_y = -command.value("up", 0.0);
      Send(event);
    } else if (what == "leave") {
      GdkEvent* event = Event(GDK_LEAVE_NOTIFY);
      event->crossing.time = Now();
      // A place outside the view, so that nothing on the page stays under the mouse.
      event->crossing.x = event->crossing.y = -1;
      Send(event);
    } else if (what == "key") {
      guint state = 0;
      if (command.value("shift", false)) state |= GDK_SHIFT_MASK;
      if (command.value("control", false)) state |= GDK_CONTROL_MASK;
      if (command.value("alt", false)) state |= GDK_MOD1_MASK;
      Strike(KeyOf(command.at("key")), state);
    } else if (what == "type") {
      // Each character becomes a key of its own, pressed and let go, without Shift or other
      // modifiers.
      for (char32_t character : Text::Characters(command.at("text").get<std::string>()))
        Strike(gdk_unicode_to_keyval(character), 0);
    }
  }

  // It never plays a mouse as well (`emulating_pointer`): text would be selected in place of a page that scrolls.
  void Touch(int finger, int what, double x, double y) {
    // The command's number is the index here: 0 begins, 1 moves, 2 ends, 3 cancels.
    constexpr GdkEventType Types[] = {GDK_TOUCH_BEGIN, GDK_TOUCH_UPDATE, GDK_TOUCH_END, GDK_TOUCH_CANCEL};
    constexpr int Begins = 0, Moves = 1, Cancels = 3;
    const bool known = fingers_.contains(finger);
    // If finger 4 begins twice, the first touch is cancelled and then the second begins. The inner
    // call goes no deeper, since it doesn't begin anything, and it takes the finger out of
    // fingers_.
    if (what == Begins && known) Touch(finger, Cancels, x, y);  // nobody heard of its end
    // A move or an end without a beginning would confuse GTK's gestures.
    if (what != Begins && !known) return;
    Focus();
    GdkEvent* event = Event(Types[std::clamp(what, Begins, Cancels)]);
    event->touch.time = Now();
    event->touch.x = event->touch.x_root = x;
    event->touch.y = event->touch.y_root = y;
    // The sequence is never followed as a pointer, it just tells fingers apart. One is added
    // because finger 0 would be null, which means no sequence.
    event->touch.sequence = reinterpret_cast<GdkEventSequence*>(static_cast<intptr_t>(finger) + 1);
    Send(event);
    what <= Moves ? void(fingers_.insert(finger)) : void(fingers_.erase(finger));
  }

  // Names from the table come first, then the first character counts: "Enter" is Return, "a" is
  // the key a. An empty name gives 0, which Strike passes over.
  static guint KeyOf(const std::string& name) {
    constexpr struct {
      const char* name;
      guint key;
    } Keys[] = {{"Enter", GDK_KEY_Return},      {"Tab", GDK_KEY_Tab},       {"Backspace", GDK_KEY_BackSpace},
                {"Delete", GDK_KEY_Delete},     {"Escape", GDK_KEY_Escape}, {"Left", GDK_KEY_Left},
                {"Right", GDK_KEY_Right},       {"Up", GDK_KEY_Up},         {"Down", GDK_KEY_Down},
                {"Home", GDK_KEY_Home},         {"End", GDK_KEY_End},       {"PageUp", GDK_KEY_Page_Up},
                {"PageDown", GDK_KEY_Page_Down}};
    for (const auto& known : Keys) {
      if (name == known.name) return known.key;
    }
    size_t at = 0;
    return name.empty() ? 0 : gdk_unicode_to_keyval(Text::Read(name, at));
  }

  // Presses a key and lets it go again at once, after making sure that the view has the focus.
  void Strike(guint key, guint state) {
    if (!key) return;
    Focus();
    GdkKeymapKey* places = nullptr;
    int count = 0;
    // Pages can ask for the place of a key as well as for its sign, so the first place that the
    // keyboard layout has for it is looked up. A character the layout lacks goes out with keycode
    // 0 and still carries its keyval.
    gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(gtk_widget_get_display(GTK_WIDGET(view_))), key,
                                      &places, &count);
    for (const GdkEventType type : {GDK_KEY_PRESS, GDK_KEY_RELEASE}) {
      GdkEvent* event = Event(type);
      event->key.time = Now();
      event->key.keyval = key;
      event->key.state = state;
      event->key.hardware_keycode = static_cast<guint16>(count > 0 ? places[0].keycode : 0);
      event->key.group = static_cast<guint8>(count > 0 ? places[0].group : 0);
      Send(event);
    }
    g_free(places);
  }

  // ---- the picture

  static gboolean Damaged(GtkWidget*, GdkEventExpose* event, void* self) {
    auto& browser = *static_cast<Browser*>(self);
    const GdkRectangle& area = event->area;
    // No width means that nothing is waiting. A union with that empty rectangle would reach to the
    // corner: damage of 10 by 10 at 100, 100 would grow to 110 by 110 at 0, 0.
    if (browser.changed_.width == 0)
      browser.changed_ = area;
    else
      gdk_rectangle_union(&browser.changed_, &area, &browser.changed_);
    browser.Draw();
    // FALSE lets GTK go on with its own handling.
    return FALSE;
  }

  // Copies the changed part into shared memory and tells the program which part it was. While the
  // last picture is unseen or the page hidden it returns at once and changed_ is kept, so a later
  // call makes up for it.
  void Draw() {
    if (waits_ || !shown_ || changed_.width <= 0) return;
    cairo_surface_t* surface = gtk_offscreen_window_get_surface(GTK_OFFSCREEN_WINDOW(window_));
    // changed_ hasn't been cleared yet, so nothing is lost if there is no surface.
    if (!surface) return;
    const GdkRectangle all{0, 0, width_, height_};
    GdkRectangle part;
    // Damage may reach beyond a window that has just become smaller.
    const bool any = gdk_rectangle_intersect(&changed_, &all, &part);
    changed_ = {};
    if (!any) return;
    // Mapping gives memory that can be read whatever kind of surface it is; it has to be unmapped
    // when the copy is done.
    cairo_surface_t* image = cairo_surface_map_to_image(surface, nullptr);
    // After "size" the surface may still have its old measures until GTK has laid the window out.
    // The smaller of both keeps the reading inside the surface and the writing inside the picture.
    const int wide = std::min(cairo_image_surface_get_width(image), width_),
              high = std::min(cairo_image_surface_get_height(image), height_),
              stride = cairo_image_surface_get_stride(image);
    const unsigned char* from = cairo_image_surface_get_data(image);
    for (int y = part.y; from && y < std::min(part.y + part.height, high); ++y) {
      const auto* row = reinterpret_cast<const uint32_t*>(from + static_cast<ptrdiff_t>(y) * stride);
      // The shared picture has its lowest row first: with a height of 800, row 0 of the window
      // goes to row 799.
      auto* to = reinterpret_cast<uint32_t*>(host_.pixels()) + static_cast<ptrdiff_t>(height_ - 1 - y) * width_;
      for (int x = part.x; x < std::min(part.x + part.width, wide); ++x) {
        const uint32_t pixel = row[x];  // blue first
        // Red and blue change places and alpha becomes full: 0x00112233 turns into 0xff332211.
        to[x] = 0xff000000u | (pixel & 0xff00u) | (pixel & 0xffu) << 16 | (pixel >> 16 & 0xffu);
      }
    }
    cairo_surface_unmap_image(surface, image);
    // From here until "seen" the shared memory is the reader's and must not be written.
    waits_ = true;
    // The part is counted from below as well: with a height of 800, one at y 10 that is 20 high
    // starts at 770.
    host_.Show(width_, height_, part.x, height_ - part.y - part.height, part.width, part.height);
  }

  // ---- what the page does

  static void Moved(WebKitWebView* view, void*, void* self) {
    // Both are null before there is a page. It is called when either changes and sends both, so a
    // message needs no earlier one to be understood.
    const char *address = webkit_web_view_get_uri(view), *title = webkit_web_view_get_title(view);
    static_cast<Browser*>(self)->host_.Tell(
        {{"address", address ? address : ""}, {"title", Text::Repaired(title ? title : "")}});
  }
  // Start and finish are told, the steps between them are not. WebKit reports a finish after a
  // failed load too, so "loading" doesn't stay true then.
  static void Loading(WebKitWebView* view, WebKitLoadEvent event, void* self) {
    // A picture without a page stands in the middle, and nothing around it is brighter.
    constexpr const char* Frame =
        "if (document.contentType.startsWith('image/')) {"
        "  document.body.style.cssText = 'margin:0;min-height:100vh;display:flex;background:#171f28';"
        "  document.images[0].style.margin = 'auto';"
        "}";
    // The script needs the image to be in the document, so it waits for the end of loading.
    if (event == WEBKIT_LOAD_FINISHED)
      webkit_web_view_evaluate_javascript(view, Frame, -1, nullptr, nullptr, nullptr, nullptr, nullptr);
    if (event == WEBKIT_LOAD_STARTED || event == WEBKIT_LOAD_FINISHED)
      static_cast<Browser*>(self)->host_.Tell({{"loading", event == WEBKIT_LOAD_STARTED}});
  }
  static gboolean Failed(WebKitWebView*, WebKitLoadEvent, const char*, GError* error, void* self) {
    // A link that was followed before the page was there, or a file that is downloaded: no failure.
    const bool stopped = g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED) ||
                         error->domain == WEBKIT_POLICY_ERROR;
    // The message goes to the program; returning TRUE keeps WebKit from putting its own error page
    // into the view.
    if (!stopped) static_cast<Browser*>(self)->host_.Tell({{"failed", Text::Repaired(error->message)}});
    return TRUE;
  }
  static gboolean FailedWithTls(WebKitWebView*, const char*, GTlsCertificate*, GTlsCertificateFlags, void* self) {
    static_cast<Browser*>(self)->host_.Tell({{"failed", "its certificate can't be trusted"}});
    return TRUE;
  }
  static void Crashed(WebKitWebView*, WebKitWebProcessTerminationReason, void* self) {
    static_cast<Browser*>(self)->host_.Tell({{"failed", "the page has crashed"}});
  }
  // Whatever the page posts is turned into text by JavaScript's rules, so an object should be sent
  // as JSON. The text is ours to free.
  static void Heard(WebKitUserContentManager*, WebKitJavascriptResult* result, void* self) {
    char* words = jsc_value_to_string(webkit_javascript_result_get_js_value(result));
    static_cast<Browser*>(self)->host_.Tell({{"message", Text::Repaired(words ? words : "")}});
    g_free(words);
  }

  // Only the page that was opened for it, on its own server, may use camera and microphone.
  static gboolean Asked(WebKitWebView* view, WebKitPermissionRequest* request, void* self) {
    auto& browser = *static_cast<Browser*>(self);
    const char* address = webkit_web_view_get_uri(view);
    GUri* uri = address ? g_uri_parse(address, G_URI_FLAGS_NONE, nullptr) : nullptr;
    // Until "trust" has named a host, ownHost_ is empty and matches no page. The host lives inside
    // uri, so the comparison comes before uri is given up.
    const bool own = uri && g_uri_get_host(uri) && browser.ownHost_ == g_uri_get_host(uri);
    if (uri) g_uri_unref(uri);
    // All three must hold; any other request, such as one for the location, is refused at once and
    // doesn't wait for an answer.
    if (browser.mayRecord_ && own && WEBKIT_IS_USER_MEDIA_PERMISSION_REQUEST(request))
      webkit_permission_request_allow(request);
    else
      webkit_permission_request_deny(request);
    return TRUE;
  }

  // Others may have opened the page here: nothing of it comes onto the disk.
  static void Downloads(WebKitWebContext*, WebKitDownload* download, void*) { webkit_download_cancel(download); }

  // Its questions would stand where no click reaches them, and the page would wait for ever. Nobody agrees to what they
  // haven't read; but nobody is held on a page either.
  static gboolean Asks(WebKitWebView*, WebKitScriptDialog* dialog, void*) {
    const WebKitScriptDialogType type = webkit_script_dialog_get_dialog_type(dialog);
    // A confirm is answered with no, the question before leaving a page with yes. Alerts and
    // prompts are over at once, a prompt without a text.
    if (type == WEBKIT_SCRIPT_DIALOG_CONFIRM || type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM)
      webkit_script_dialog_confirm_set_confirmed(dialog, type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM);
    return TRUE;
  }

  // Files of this machine are none, whatever address somebody else has sent.
  static bool IsPage(const std::string& address) {
    const std::string scheme = Text::Lower(address.substr(0, address.find(':')));
    return scheme == "http" || scheme == "https" || scheme == "about" || scheme == "data" || scheme == "blob";
  }
  // Asked before each navigation and again when the answer's type is known. FALSE leaves the
  // decision to WebKit, TRUE after ignoring means that nothing happens.
  static gboolean Decide(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, void*) {
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
      // What WebKit can't show would otherwise stand in the view as nothing or become a download.
      if (webkit_response_policy_decision_is_mime_type_supported(WEBKIT_RESPONSE_POLICY_DECISION(decision)))
        return FALSE;
      webkit_policy_decision_ignore(decision);
      return TRUE;
    }
    // Navigations and new windows share this class of decision, so both pass the same check.
    WebKitNavigationAction* action =
        webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    if (IsPage(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)))) return FALSE;
    webkit_policy_decision_ignore(decision);
    return TRUE;
  }
  // There is one window: what would open another one takes its place.
  static GtkWidget* OpensWindow(WebKitWebView* view, WebKitNavigationAction* action, void*) {
    webkit_web_view_load_request(view, webkit_navigation_action_get_request(action));
    // Null says that no new view was made.
    return nullptr;
  }

  PageHost host_;
  WebKitUserContentManager* messages_;
  WebKitWebContext* context_;
  WebKitWebView* view_;
  GtkWidget* window_;
  int width_ = 1280, height_ = 800;
  // What has been painted but not yet sent, counted from the top left. A width of 0 means nothing.
  GdkRectangle changed_{};
  // The mouse buttons that are down, as GDK's mask.
  guint held_ = 0;
  // The touches that have begun and not ended.
  std::set<int> fingers_;
  // waits_ is true from a picture's sending until it is seen; focused_ stays true once it is set.
  bool waits_ = false, shown_ = true, focused_ = false, mayRecord_ = false;
  std::string ownHost_;
};

}  // namespace

int main(int count, char** words) {
  // These must be set before GTK starts, and the web processes inherit them. FALSE keeps a value
  // that the environment already has.
  g_setenv("WEBKIT_DISABLE_COMPOSITING_MODE", "1", FALSE);  // the window is drawn by the processor
  g_setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", FALSE);
  g_setenv("GTK_A11Y", "none", FALSE);
  // Without a display there is nothing to draw on, and the program ends with 1.
  if (!gtk_init_check(&count, &words)) return 1;
  // It needs GTK to be started, and it outlives the loop, which Commands ends when the other side
  // is gone.
  Browser browser;
  gtk_main();
  return 0;
}
