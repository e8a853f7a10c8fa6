#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>

namespace QV::Testing {

// Does something while no file of the process can grow beyond a size, be it the one that a test reports to.
void WithFileSizeLimit(rlim_t size, auto action) {
  rlimit usual;
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
  const rlimit small{size, usual.rlim_max};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
  action();
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &usual), 0);
}

}  // namespace QV::Testing
