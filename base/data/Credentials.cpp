/*
 * Answers from a map in memory and keeps the system's secret service in step with it from detached
 * threads. Prepare creates the vault and starts Load; Get, Set, Remove and Last go through Ready,
 * which waits a limited time for that answer. A change goes into the map first, then a thread of
 * its own carries it to the service. Without a service, the same map is all there is.
 */
#include "base/data/Credentials.h"

#include <libsecret/secret.h>
#include <unistd.h>

#include <condition_variable>
#include <cstdlib>
#include <thread>

#include "base/Log.h"
#include "base/PerRun.h"
#include "base/data/Files.h"

namespace {

// Bounds both the wait for the first answer and the wait for open threads at the end.
constexpr auto Patience = std::chrono::seconds(3);

// Load searches by profile alone and so finds all keys at once; Store names profile and key and so
// touches one entry.
const SecretSchema schema = {"app.quelt",
                             SECRET_SCHEMA_NONE,
                             {{"profile", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"key", SECRET_SCHEMA_ATTRIBUTE_STRING}},
                             0,
                             nullptr,
                             nullptr,
                             nullptr,
                             nullptr,
                             nullptr,
                             nullptr,
                             nullptr};

// Without a session's message bus the library would try to start one.
bool MayAsk() {
  const char* choice = std::getenv("QUELT_SECRETS");
  if (choice && std::string_view(choice) == "memory") return false;
  const char* runtime = std::getenv("XDG_RUNTIME_DIR");
  // Either an address in the environment or a socket in the runtime folder will do.
  return std::getenv("DBUS_SESSION_BUS_ADDRESS") ||
         (runtime && access((std::string(runtime) + "/bus").c_str(), F_OK) == 0);
}

// Says what failed, never what was to be kept.
bool Failed(const char* what, GError* error) {
  if (!error) return false;
  Log::Warning(std::string("[Credentials] The secret service can't ") + what + ": " + error->message);
  g_error_free(error);
  return true;
}

// Shared with the threads that talk to the service. They are not the program's workers, because the service may
// ask the user for a password first, and nobody shall wait for that who doesn't have to.
struct Vault : std::enable_shared_from_this<Vault> {
  const std::string profile = Files::Data();
  // mutex guards the fields and is held briefly; talking is held during a whole exchange with the
  // service. Store takes talking first, then mutex, and that order must stay.
  std::mutex mutex, talking;
  std::condition_variable arrived, idle;
  int threads = 0;
  std::map<std::string, std::string, std::less<>> values;
  std::map<std::string, bool, std::less<>> written;  // since the start: what arrives late doesn't replace these
  // asked: there is a service to talk to. ready: nobody needs to wait any more, even if no answer
  // came. lasting: the search succeeded, so changes are passed on.
  bool asked = false, ready = false, lasting = false;

  template <class F>
  void Beside(F work) {
    {
      // Counted before the thread starts, or AwaitIdle could see 0 while one is about to run.
      std::lock_guard lock(mutex);
      ++threads;
    }
    // The thread owns a share of the vault, so the vault outlives a wait in AwaitIdle that ran out
    // of time.
    std::thread([self = shared_from_this(), work] {
      work(*self);
      std::lock_guard lock(self->mutex);
      if (--self->threads == 0) self->idle.notify_all();
    }).detach();
  }
  void AwaitIdle() {
    std::unique_lock lock(mutex);
    idle.wait_for(lock, Patience, [this] { return threads == 0; });
  }

  void Load() {
    // Collected without the lock, so Get and Set aren't held up while the service is slow.
    std::map<std::string, std::string> found;
    GError* error = nullptr;
    auto flags = static_cast<SecretSearchFlags>(SECRET_SEARCH_ALL | SECRET_SEARCH_LOAD_SECRETS);
    GList* items = secret_password_search_sync(&schema, flags, nullptr, &error, "profile", profile.c_str(), nullptr);
    bool failed = Failed("be asked", error);
    for (GList* item = items; item; item = item->next) {
      auto* one = static_cast<SecretRetrievable*>(item->data);
      GHashTable* attributes = secret_retrievable_get_attributes(one);
      const auto* key = static_cast<const char*>(g_hash_table_lookup(attributes, "key"));
      if (SecretValue* value = secret_retrievable_retrieve_secret_sync(one, nullptr, nullptr)) {
        if (const char* text = secret_value_get_text(value); text && key) found[key] = text;
        secret_value_unref(value);
      }
      g_hash_table_unref(attributes);
    }
    g_list_free_full(items, g_object_unref);
    std::lock_guard lock(mutex);
    for (auto& [key, value] : found) {
      // A key that was set or removed before the answer came keeps that state; without this, a
      // removed secret would come back.
      if (!written.contains(key)) values[key] = std::move(value);
    }
    lasting = !failed;
    ready = true;
    arrived.notify_all();
  }

  // Stores the newest value of a key. So the later of two changes stays, whichever thread comes first.
  void Store(const std::string& key) {
    std::lock_guard order(talking);
    std::optional<std::string> value;
    {
      std::lock_guard lock(mutex);
      if (!lasting) return;
      // Read only now, not when the change was made: after Set to A and then B, both threads may
      // store B, but A can't end up last. A key that is absent is cleared at the service.
      if (auto found = values.find(key); found != values.end()) value = found->second;
    }
    GError* error = nullptr;
    if (value) {
      secret_password_store_sync(&schema, SECRET_COLLECTION_DEFAULT, ("Quelt: " + key).c_str(), value->c_str(), nullptr,
                                 &error, "profile", profile.c_str(), "key", key.c_str(), nullptr);
    } else {
      secret_password_clear_sync(&schema, nullptr, &error, "profile", profile.c_str(), "key", key.c_str(), nullptr);
    }
    Failed(value ? "keep a secret" : "forget a secret", error);
  }
};

struct Held {
  std::shared_ptr<Vault> vault;
  ~Held() {
    // Gives changes still on their way a chance to reach the service before the vault is let go.
    if (vault) vault->AwaitIdle();
  }
};
PerRun<Held> vaults;

Vault& Ready() {
  Credentials::Prepare();
  Vault& vault = *vaults->vault;
  std::unique_lock lock(vault.mutex);
  if (!vault.arrived.wait_for(lock, Patience, [&] { return vault.ready; })) {
    Log::Warning("[Credentials] The secret service doesn't answer");
    // Later calls don't wait again. Load can still add its values when the answer comes.
    vault.ready = true;
  }
  return vault;
}

// Call it without holding the vault's mutex, which Beside locks itself.
void Changed(Vault& vault, std::string_view key) {
  if (vault.asked) vault.Beside([key = std::string(key)](Vault& same) { same.Store(key); });
}

}  // namespace

namespace Credentials {

void Prepare() {
  if (vaults->vault) return;
  auto vault = vaults->vault = std::make_shared<Vault>();
  vault->asked = MayAsk();
  // With nobody to ask, Ready returns at once. Both flags are set before the thread starts, so
  // they need no lock here.
  vault->ready = !vault->asked;
  if (vault->asked) vault->Beside([](Vault& same) { same.Load(); });
}

bool Last() {
  Vault& vault = Ready();
  std::lock_guard lock(vault.mutex);
  return vault.lasting;
}

std::string Get(std::string_view key) {
  Vault& vault = Ready();
  std::lock_guard lock(vault.mutex);
  auto found = vault.values.find(key);
  return found == vault.values.end() ? std::string() : found->second;
}

void Set(std::string_view key, std::string_view value) {
  Vault& vault = Ready();
  {
    std::lock_guard lock(vault.mutex);
    vault.values[std::string(key)] = value;
    vault.written[std::string(key)] = true;
  }
  Changed(vault, key);
}

void Remove(std::string_view key) {
  Vault& vault = Ready();
  {
    std::lock_guard lock(vault.mutex);
    vault.values.erase(std::string(key));
    // The mark stays although the value is gone, so that Load can tell a removed key from one it
    // hasn't seen.
    vault.written[std::string(key)] = true;
  }
  Changed(vault, key);
}

}  // namespace Credentials
