const { withAppBuildGradle } = require('expo/config-plugins');

/** Adds a block to android/app/build.gradle, once however often prebuild runs. */
module.exports = (config, block) =>
  withAppBuildGradle(config, (gradle) => {
    if (!gradle.modResults.contents.includes(block)) gradle.modResults.contents += block;
    return gradle;
  });
