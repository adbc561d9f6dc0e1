#include "platform/library.h"

#include <dlfcn.h>

#include <gtest/gtest.h>

#include "platform/files.h"

namespace korvane {
namespace {

TEST(Libraries, AreLoadedByTheirPathAndNeverSearchedFor) {
    Dl_info runtime;
    ASSERT_TRUE(dladdr(dlsym(RTLD_DEFAULT, "gnu_get_libc_version"), &runtime));
    const auto library = Library::open(runtime.dli_fname);
    ASSERT_TRUE(library) << library.reason();
    EXPECT_EQ(library->find<int(int)>("abs")(-3), 3);
    EXPECT_FALSE(library->find<void()>("InitDLL"));

    const std::string name = fileNameOf(runtime.dli_fname);
    const auto searched = Library::open(name);
    EXPECT_FALSE(searched);
    EXPECT_NE(searched.reason().find(name), std::string::npos);
}

} // namespace
} // namespace korvane
