# Read by ctest before it runs anything: a test for each suite of `program`, which knows them itself. The tests of a
# suite run in one process, since starting most programs takes longer than a test.
if(NOT EXISTS ${program})
  add_test(${folder}/NOT_BUILT ${program})
  return()
endif()

set(suites ${program}.cmake)
if(NOT EXISTS ${suites} OR ${program} IS_NEWER_THAN ${suites} OR ${CMAKE_CURRENT_LIST_FILE} IS_NEWER_THAN ${suites})
  execute_process(COMMAND ${program} --gtest_list_tests OUTPUT_VARIABLE listed RESULT_VARIABLE result TIMEOUT 60)
  if(NOT result EQUAL 0)
    message(FATAL_ERROR "${program} does not list its tests: ${result}\n${listed}")
  endif()
  string(REGEX MATCHALL "\n[^ \n]+[.]" names "\n${listed}") # tests stand indented below their suite
  set(lines)
  foreach(name ${names})
    string(REGEX REPLACE "\n(.*)[.]" "\\1" name ${name})
    string(APPEND lines "add_test([[${folder}/${name}]] [[${program}]] [[--gtest_filter=${name}.*]])\n"
      "set_tests_properties([[${folder}/${name}]] PROPERTIES ${properties})\n")
  endforeach()
  file(WRITE ${suites} "${lines}")
endif()
include(${suites})
