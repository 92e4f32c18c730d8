# Under a strict umask CMake makes folders that only their owner may enter, which is root once they are installed.
execute_process(COMMAND find ${CPACK_TEMPORARY_DIRECTORY} -type d -exec chmod 755 {} + COMMAND_ERROR_IS_FATAL ANY)
