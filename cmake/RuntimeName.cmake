# find_runtime_name(<variable> <library>) stores the name by which a program finds the library at run time. This
# is for the libraries that platform/lateFunction.h loads.
function(find_runtime_name variable library)
  find_library(${variable}_LIBRARY ${library} REQUIRED)
  execute_process(COMMAND "${CMAKE_OBJDUMP}" -p "${${variable}_LIBRARY}" OUTPUT_VARIABLE headers
                  COMMAND_ERROR_IS_FATAL ANY)
  if(NOT headers MATCHES "SONAME +([^ \n]+)")
    message(FATAL_ERROR "${${variable}_LIBRARY} is no shared library")
  endif()
  set(${variable} "${CMAKE_MATCH_1}" PARENT_SCOPE)
endfunction()
