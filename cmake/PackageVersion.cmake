# Read whenever a package is made.
string(TIMESTAMP CPACK_PACKAGE_VERSION "%Y.%m.%d.%H%M%S" UTC)
cmake_host_system_information(RESULT release QUERY DISTRIB_VERSION_ID)
set(CPACK_DEBIAN_PACKAGE_RELEASE debian${release})
