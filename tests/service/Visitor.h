#pragma once
#include <gtest/gtest.h>

#include "service/routing/Backend.h"

// A service in a folder of its own, gone with the test.
struct Place {
  Place();
  ~Place();
  std::filesystem::path folder;
};

// Somebody who asks a service what a program would ask it, without a network between them.
struct Visitor {
  Backend& backend;
  std::string token = {};
  std::string from = {};      // the address
  std::string language = {};  // of their program

  HttpResponse Send(std::string method, std::string path, std::string type = "", std::string body = "") const;
  Json Get(const std::string& path) const;
  Json Post(const std::string& path, const Json& record) const;  // as the form field "json"
  Json Register(const std::string& name);                        // and is signed in as them
  int64_t id = 0;
  mutable int status = 0;  // of the last answer
};

// Two people have an account.
struct AdaAndBob : testing::Test {
  Place place;
  Backend backend{place.folder};
  Visitor ada{backend}, bob{backend};
  AdaAndBob() {
    ada.Register("ada");
    bob.Register("bob");
  }
};
