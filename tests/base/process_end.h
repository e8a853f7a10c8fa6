#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <thread>

namespace QV::Testing {

// Ends processes while a thread of theirs goes on with some work, which each one begins for itself.
template <typename Begin>
void ExpectToEndDuring(Begin begin) {
  const auto run = [&] {
    std::atomic<bool> begun = false;
    std::thread([&begun, work = begin()] {
      for (;; begun = true) work();
    }).detach();
    while (!begun) {
    }
    exit(0);
  };
  for (int round = 0; round < 10; ++round) EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

}  // namespace QV::Testing
