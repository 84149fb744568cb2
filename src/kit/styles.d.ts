/** A feature brings its styles by importing them; the build joins them into its page's style sheet. */
declare module '*.css';
