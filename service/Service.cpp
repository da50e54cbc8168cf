#include "service/Service.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "service/seed/Seed.h"

Service::Service()
    : rooms_([this](std::string_view ticket) {
        Person holder = backend_->HolderOfTicket(ticket);
        return holder.id ? std::to_string(holder.id) : std::string();
      }),
      server_([this](const HttpRequest& request) { return backend_->Answer(request); }) {}

Service::~Service() {
  server_.Close();
  rooms_.Close();
  if (lock_ >= 0) close(lock_);
}

std::string Service::Open(const Settings& settings) {
  settings_ = settings;
  std::error_code problem;
  create_directories(settings.data, problem);
  if (problem || access(settings.data.c_str(), W_OK | X_OK) != 0) {
    return "cannot write into the folder " + settings.data.string();
  }
  lock_ = open((settings.data / "in-use").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (lock_ < 0) return "cannot write into the folder " + settings.data.string();
  if (flock(lock_, LOCK_EX | LOCK_NB) != 0) return "another service already works in " + settings.data.string();
  bool here = settings.address.starts_with("127.") || settings.address == "::1";
  try {
    if (settings.seeded && here && !exists(settings.data / "quelt.db")) Seed::Plant(settings.data);
    backend_ = std::make_unique<Backend>(settings.data);
  } catch (const std::exception& failure) {
    return failure.what();
  }
  backend_->people = [this] { return rooms_.People(); };
  rooms_.Open(settings.data);
  rooms_.Serve(server_);
  std::string trouble = server_.Open({settings.address, settings.port, settings.data, settings.plain});
  if (trouble.empty()) backend_->address = Address();
  return trouble;
}

std::string Service::Address() const {
  bool six = settings_.address.find(':') != std::string::npos;
  return (settings_.plain ? "http://" : "https://") + (six ? "[" + settings_.address + "]" : settings_.address) + ":" +
         std::to_string(port());
}
