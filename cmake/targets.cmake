# The sources in a folder of the tree and in its subfolders, but for those that make targets of their own.
function(qv_sources result folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  foreach(other ${ARGN})
    list(FILTER sources EXCLUDE REGEX "/${other}/")
  endforeach()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# qv_library(NAME STATIC|SHARED sources...). Parsing the headers is most of a build, so the sources of each
# folder are compiled as one: names that are private to a file have to be unique in its folder.
function(qv_library name type)
  add_library(${name} ${type} ${ARGN})
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
  target_compile_features(${name} PUBLIC cxx_std_20)
  set_target_properties(${name} PROPERTIES UNITY_BUILD ${QV_UNITY} UNITY_BUILD_MODE GROUP)
  foreach(source ${ARGN})
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(GET folder FILENAME folder)
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${folder})
  endforeach()
endfunction()

if(QV_TESTS)
  find_package(GTest REQUIRED)
  add_library(test_settings INTERFACE)
  target_link_libraries(test_settings INTERFACE GTest::gmock GTest::gtest_main)
  target_compile_options(test_settings INTERFACE -O0)
  file(CONFIGURE OUTPUT test_headers.cpp CONTENT "")
  add_executable(test_headers ${PROJECT_BINARY_DIR}/test_headers.cpp)
  target_link_libraries(test_headers PRIVATE test_settings)
  target_precompile_headers(test_headers PRIVATE <gmock/gmock.h> <algorithm> <bit> <cmath> <filesystem> <fstream>
                            <numbers> <random> <span>)
endif()

# qv_tests(NAME SOURCES sources... USES libraries...): one test program.
function(qv_tests name)
  cmake_parse_arguments(arg "" "" "SOURCES;USES" ${ARGN})
  if(QV_TESTS AND arg_SOURCES)
    add_executable(${name} ${arg_SOURCES})
    target_link_libraries(${name} PRIVATE ${arg_USES} test_settings)
    target_precompile_headers(${name} REUSE_FROM test_headers)
    add_test(NAME ${name} COMMAND ${name} --gtest_brief=1 WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
  endif()
endfunction()

add_custom_target(benchmarks)

# qv_checks(NAME FOLDER [WITHOUT folders...] USES libraries...): NAME_tests and NAME_bench, from what the folder
# has in tests/ and bench/.
function(qv_checks name folder)
  cmake_parse_arguments(arg "" "" "WITHOUT;USES" ${ARGN})
  qv_sources(tests tests/${folder} ${arg_WITHOUT})
  list(FILTER tests EXCLUDE REGEX "_older_test\\.cpp$")
  qv_tests(${name}_tests SOURCES ${tests} USES ${arg_USES})

  qv_sources(benchmarks bench/${folder} ${arg_WITHOUT})
  if(QV_BENCH AND NOT QV_SANITIZE AND benchmarks)
    find_package(benchmark REQUIRED)
    add_executable(${name}_bench ${benchmarks})
    target_link_libraries(${name}_bench PRIVATE ${arg_USES} benchmark::benchmark_main)
    add_dependencies(benchmarks ${name}_bench)
  endif()
endfunction()

# A host binds the plug-in at run time and has no type information of its classes.
function(qv_plugin_host name)
  if(QV_SANITIZE)
    target_compile_options(${name} PRIVATE -fno-sanitize=vptr)
  endif()
endfunction()
